/**
 * Runs in each page of the shell before the page's own scripts, so it may use nothing from outside itself.
 * Questions go out as requests that the shell answers, and the page waits for them.
 */
export function pageBridge(shellAddress: string): void {
  const ask = (question: object) => {
    const request = new XMLHttpRequest();
    request.open("POST", shellAddress, false);
    request.send(JSON.stringify(question));
    return JSON.parse(request.responseText);
  };

  const velmoraPrompt = (message: unknown = "", text: unknown = ""): string | null =>
    ask({ type: "prompt", message: String(message), text: String(text ?? "") });
  const promptReply = (answer: unknown): void => {
    ask({ type: "reply", answer });
  };

  const openWindow = window.open.bind(window);
  const staysHere = /^_(self|top|parent)$/i;
  const open = (address: string | URL = "", name = "_blank", features = ""): Window | null => {
    const whole = address ? new URL(address, document.baseURI).href : "about:blank";
    if (staysHere.test(name)) return openWindow(whole, name, features);
    if (!ask({ type: "open", address: whole })) return null;
    const size = `width=${Math.min(1280, screen.availWidth)},height=${Math.min(860, screen.availHeight)}`;
    // Without "popup" the browser shows its tabs and its address bar.
    return openWindow(whole, name, `popup,${features.includes("width=") ? "" : `${size},`}${features}`);
  };
  const openLink = (event: MouseEvent) => {
    const link = event.composedPath().find((target) => target instanceof HTMLAnchorElement);
    if (!link?.href || link.download || event.defaultPrevented || event.button === 2) return;
    const wantsWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
    if (!wantsWindow && (!link.target || staysHere.test(link.target))) return;
    event.preventDefault();
    open(link.href, link.target || "_blank", "noopener");
  };
  addEventListener("click", openLink);
  addEventListener("auxclick", openLink);

  Object.assign(window, { velmoraPrompt, prompt: velmoraPrompt, promptReply, open });
}
