/**
 * The page's markup is whole from the start, but a button shows only once something answers it. The module that
 * brings elements marked `data-needs="NAME"` to life says so when it initialises.
 */
export function showPagePart(name: string): void {
  for (const element of document.querySelectorAll(`[data-needs="${name}"]`))
    element.removeAttribute("data-needs");
}
