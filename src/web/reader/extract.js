// What a person would read on the page, as one JSON text.
(() => {
    const links = [];
    for (const anchor of [...document.querySelectorAll("a[href]")].slice(0, 40)) {
        const title = (anchor.innerText || anchor.textContent || "").trim().replace(/\s+/g, " ").slice(0, 120);
        const href = String(anchor.href || "");
        if (title.length >= 2 && href.startsWith("http") && href.length < 4000 && links.length < 12) links.push({title, href});
    }
    return JSON.stringify({
        title: (document.title || "").slice(0, 1000),
        text: document.body ? document.body.innerText.slice(0, 12000) : "",
        hasPassword: document.querySelector("input[type='password']") !== null,
        links
    });
})();
