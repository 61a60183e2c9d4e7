// Carries out Orvane's commands on the browser's tabs. The browser starts a small program of Orvane's for this extension, which
// brings the commands and takes the answers.
//
//     {"id": 7, "do": "select", "tab": 12}   →   {"id": 7, "done": true}
const browser = globalThis.browser ?? chrome;

// Ids of the windows, front to back. Browsers do not tell this order, only which window gets the focus.
const windowOrder = [];
// When a window of this profile last got the focus: other profiles are not seen here. A profile begins with a window in front.
let focusedAt = Date.now();

function bringToFront(id) {
    if (id === browser.windows.WINDOW_ID_NONE) return;
    focusedAt = Date.now();
    const at = windowOrder.indexOf(id);
    if (at >= 0) windowOrder.splice(at, 1);
    windowOrder.unshift(id);
}

async function windowsInOrder() {
    const windows = await browser.windows.getAll({populate: true, windowTypes: ["normal"]});
    const place = window => windowOrder.includes(window.id) ? windowOrder.indexOf(window.id) : windowOrder.length;
    return windows.sort((one, other) => place(one) - place(other));
}

const commands = {
    async list() {
        const windows = await windowsInOrder();
        return windows.flatMap((window, order) => window.tabs.map(tab => ({
            window: window.id, order: order + 1, index: tab.index + 1, id: tab.id, current: tab.active, focusedAt,
            // A page that is still loading has only a pending address. Longer texts than these only serve to get in the way.
            url: (tab.url || tab.pendingUrl || "").slice(0, 10_000), title: (tab.title || "").slice(0, 1_000)
        })));
    },

    async select({tab}) {
        await browser.tabs.update(tab, {active: true});
        return true;
    },

    // Never takes the focus from another app: a new tab is made in the background, then shown in its window.
    async open({url, newWindow, window, onlyThere}) {
        const windows = await windowsInOrder();
        const there = windows.find(one => one.id === window);
        if (onlyThere && !there) throw new Error("No window with id: " + window);
        const chosen = there ?? windows[0];
        if (newWindow || !chosen) {
            const made = await browser.windows.create({url, focused: false});
            return {window: made.id, index: 1, id: made.tabs[0].id, madeWindow: true};
        }
        const previous = chosen.tabs.find(tab => tab.active);
        const made = await browser.tabs.create({windowId: chosen.id, url, active: false, index: chosen.tabs.length});
        await browser.tabs.update(made.id, {active: true});
        return {window: chosen.id, index: made.index + 1, id: made.id, previous: previous?.id, madeWindow: false};
    },

    // Returns how many tabs were still there to be closed.
    async close({tabs}) {
        const closed = await Promise.allSettled(tabs.map(tab => browser.tabs.remove(tab)));
        return closed.filter(one => one.status === "fulfilled").length;
    }
};

let orvane;

function connect() {
    if (orvane) return;
    orvane = browser.runtime.connectNative("orvane.tabs");
    orvane.onMessage.addListener(async command => {
        try {
            orvane.postMessage({id: command.id, done: await commands[command.do](command)});
        } catch (error) {
            orvane?.postMessage({id: command.id, error: String(error)});
        }
    });
    // The relay is not installed, or has ended: the next event in the browser tries again.
    orvane.onDisconnect.addListener(() => orvane = undefined);
}

browser.windows.onFocusChanged.addListener(id => {
    bringToFront(id);
    connect();
});
browser.tabs.onActivated.addListener(connect);
browser.runtime.onStartup.addListener(connect);
browser.runtime.onInstalled.addListener(connect);
browser.windows.getLastFocused().then(window => windowOrder.includes(window.id) || windowOrder.push(window.id));
connect();
