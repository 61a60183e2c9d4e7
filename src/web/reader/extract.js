// Gives the text that a person would read on the page, as one JSON text.
(() => {
    const links = [];
    for (const anchor of [...document.querySelectorAll("a[href]")].slice(0, 40)) {
        const title = (anchor.innerText || anchor.textContent || "").trim().replace(/\s+/g, " ").slice(0, 120);
        const href = String(anchor.href || "");
        if (title.length >= 2 && href.startsWith("http") && href.length < 4000 && links.length < 12) links.push({title, href});
    }
    // The extracted text has no raised digits: a "10" with a raised "6" would become 106.
    const signs = (text, all) => [...text].map(c => all["0123456789+-\u2212".indexOf(c)] || c).join("");
    const isStruck = element => getComputedStyle(element).textDecorationLine.includes("line-through");
    [...document.querySelectorAll("body *")].filter(isStruck).forEach(struck => struck.remove());
    for (const cell of document.querySelectorAll("td, th")) {
        const pictures = [...cell.querySelectorAll("[alt], [aria-label]")];
        if (!cell.textContent.trim()) cell.textContent = pictures.map(each => each.alt || each.ariaLabel).join(" ");
    }
    for (const moved of document.querySelectorAll("sup, sub")) {
        const text = moved.textContent.trim(), isRaised = moved.localName === "sup";
        const isNote = isRaised && (moved.querySelector("a") || moved.closest("a"));
        if (isNote) moved.textContent = /^[\[(]/.test(text) ? text : `[${text}]`;
        else if (/^[-+\u2212]?\d+$/.test(text)) moved.textContent = signs(text, isRaised ? "⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻" : "₀₁₂₃₄₅₆₇₈₉₊₋₋");
    }
    return JSON.stringify({
        title: (document.title || "").slice(0, 1000),
        text: document.body ? document.body.innerText.slice(0, 12000) : "",
        hasPassword: document.querySelector("input[type='password']") !== null,
        links
    });
})();
