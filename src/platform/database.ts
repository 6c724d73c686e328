const openingLimit = 3000;

let opened: Promise<IDBDatabase> | null = null;

/** The web view's own database. It holds the little that key-value storage cannot keep safely. */
export function database(): Promise<IDBDatabase> {
  opened ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open('kovrelin', 1);
    request.onupgradeneeded = () => {
      request.result.createObjectStore('journal');
      request.result.createObjectStore('keys');
    };
    request.onsuccess = () => {
      // Web views drop the connection of an app that was in the background for long.
      request.result.onclose = () => {
        opened = null;
      };
      resolve(request.result);
    };
    request.onerror = () => reject(request.error);
    // Some web views never answer; the app starts all the same.
    setTimeout(() => reject(new Error('The database did not open in time.')), openingLimit);
  });
  return opened;
}

export function result<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/** Ends when everything that the transaction wrote is on the disk. */
export function written(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error);
  });
}
