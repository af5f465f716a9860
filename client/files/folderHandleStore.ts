/** Keeps one folder's handle in the browser's database, the only storage that can hold one. */
const DATABASE = "velmora";
const STORE = "folders";
const KEY = "project";

/** The folder that was kept; null rather than a failure, since the start of the page waits for the answer. */
export async function recallFolder(): Promise<FileSystemDirectoryHandle | null> {
  try {
    const found: unknown = await request((store) => store.get(KEY), "readonly");
    return found instanceof FileSystemDirectoryHandle ? found : null;
  } catch {
    return null;
  }
}

export async function rememberFolder(folder: FileSystemDirectoryHandle): Promise<void> {
  await request((store) => store.put(folder, KEY), "readwrite");
}

export async function forgetFolder(): Promise<void> {
  try {
    await request((store) => store.delete(KEY), "readwrite");
  } catch {
    // A browser that keeps nothing has nothing to forget.
  }
}

async function request<T>(
  ask: (store: IDBObjectStore) => IDBRequest<T>,
  mode: IDBTransactionMode,
): Promise<T> {
  const opening = indexedDB.open(DATABASE, 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
  const database = await settled(opening);
  try {
    return await settled(ask(database.transaction(STORE, mode).objectStore(STORE)));
  } finally {
    database.close();
  }
}

function settled<T>(pending: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    pending.onsuccess = () => resolve(pending.result);
    pending.onerror = () => reject(pending.error);
  });
}
