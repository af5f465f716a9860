/** Findings of a scan about single elements. What has left the document takes its records with it. */
export interface ElementRecords<T> {
  add(record: T): void;
  /** Begins a new scan of a drawing or a part of it, whose records it replaces. */
  begin(root: Element): void;
  dropFor(element: Element): void;
  all(): readonly T[];
  clear(): void;
}

export function makeElementRecords<T extends { readonly el: Element }>(): ElementRecords<T> {
  let records: T[] = [];
  const keep = (test: (element: Element) => boolean) => {
    records = records.filter(({ el }) => el.isConnected && test(el));
  };
  return {
    add: (record) => records.push(record),
    begin: (root) => keep((element) => !root.contains(element)),
    dropFor: (element) => keep((other) => other !== element),
    all() {
      keep(() => true);
      return records;
    },
    clear() {
      records = [];
    },
  };
}
