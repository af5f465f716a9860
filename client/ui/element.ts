type Attributes = Readonly<Record<string, string | boolean | undefined>>;

/**
 * Builds an element of the page. Texts become text, never markup: names of projects, people and files arrive
 * here as others typed them. An attribute that is false or undefined is left out.
 */
export function element<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  attributes: Attributes = {},
  ...children: (Node | string)[]
): HTMLElementTagNameMap[K] {
  const made = document.createElement(tag);
  for (const [name, value] of Object.entries(attributes)) {
    if (value !== undefined && value !== false) made.setAttribute(name, value === true ? "" : value);
  }
  made.append(...children);
  return made;
}
