// Runs in every frame before the page's own scripts, and refuses their requests to this computer or its network in the
// way that pages expect. The real protection is outside, where no page can reach it.
(() => {
    "use strict";
    const reason = "Blocked by Orvane SSRF policy";
    const URL = window.URL, DOMException = window.DOMException, here = window.location;

    const isPrivateName = h => !h || h === "localhost" || h.endsWith(".localhost") || h.endsWith(".local");
    const isPrivateIPv6 = h => h.includes(":")
        && (h === "::1" || h === "::" || /^(fe80:|::ffff:|0:0:0:0:0:ffff:|f[cd])/.test(h) || /^(0+:){7}0*[01]$/.test(h));
    const isPrivateNumber = h => /^(0x[0-9a-f]+(\.|$)|0[0-7]+\.|\d+(\.\d+)?$)/.test(h);
    const isPrivateIPv4 = h =>
        /^(0|10|127|169\.254|192\.168|172\.(1[6-9]|2\d|3[01])|100\.(6[4-9]|[7-9]\d|1[01]\d|12[0-7]))\./.test(h);

    const blocked = target => {
        let url;
        try {
            url = new URL(String(target), here.href);
        } catch {
            return true;
        }
        if (!/^(https?|wss?):$/.test(url.protocol)) return true;
        const h = url.hostname.toLowerCase().replace(/^\[|\]$/g, "");
        if (isPrivateName(h) || isPrivateIPv6(h) || isPrivateNumber(h) || isPrivateIPv4(h)) return true;
        return h !== here.hostname && !["", "80", "443", here.port].includes(url.port);
    };
    const refuse = target => {
        if (blocked(target)) throw new DOMException(reason, "SecurityError");
    };

    const fetch = window.fetch;
    if (fetch) {
        window.fetch = function (input, ...rest) {
            const target = input && typeof input === "object" && "url" in input ? input.url : input;
            return blocked(target) ? Promise.reject(new TypeError(reason)) : fetch.call(this, input, ...rest);
        };
    }
    const requests = window.XMLHttpRequest && window.XMLHttpRequest.prototype;
    if (requests) {
        const open = requests.open;
        requests.open = function (method, target, ...rest) {
            refuse(target);
            return open.call(this, method, target, ...rest);
        };
    }
    for (const name of ["WebSocket", "EventSource"]) {
        const Connection = window[name];
        if (!Connection) continue;
        window[name] = new Proxy(Connection, {
            construct(_, given, made) {
                refuse(given[0]);
                return Reflect.construct(Connection, given, made);
            }
        });
    }
    const sendBeacon = navigator.sendBeacon;
    if (sendBeacon) {
        Navigator.prototype.sendBeacon = function (target, ...rest) {
            return !blocked(target) && sendBeacon.call(this, target, ...rest);
        };
    }
})();
