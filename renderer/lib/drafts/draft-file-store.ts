/**
 * Keeps blobs under string keys in one IndexedDB store. Each call goes through run, which opens
 * the database on first use and gives the call a transaction of its own.
 */
const DATABASE = 'vekko.composerDrafts'
const FILES = 'files'

/**
 * The promise is kept, not the database, so calls that arrive during the opening share one
 * request.
 */
let opened: Promise<IDBDatabase> | null = null

function open(): Promise<IDBDatabase> {
  opened ??= new Promise((resolve, reject) => {
    if (typeof indexedDB === 'undefined') throw new Error('IndexedDB unavailable')
    const request = indexedDB.open(DATABASE, 1)
    // Comes before success and only while the database is new, so the store exists once run asks
    // for it.
    request.addEventListener('upgradeneeded', () => request.result.createObjectStore(FILES))
    request.addEventListener('success', () => resolve(request.result))
    request.addEventListener('error', () => reject(request.error))
  })
  return opened
}

async function run<Result>(
  mode: IDBTransactionMode,
  operation: (files: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const database = await open()
  return new Promise((resolve, reject) => {
    const transaction = database.transaction(FILES, mode)
    // The request has to be made right here: a transaction with nothing left to do ends by itself.
    const request = operation(transaction.objectStore(FILES))
    // Only a finished transaction has kept what was written.
    transaction.addEventListener('complete', () => resolve(request.result))
    transaction.addEventListener('abort', () => reject(transaction.error))
  })
}

/** The files of unsent messages: too large for the browser's other storage. */
export const draftFiles = {
  read: (key: string): Promise<unknown> => run('readonly', (files) => files.get(key)),
  keys: (): Promise<readonly IDBValidKey[]> => run('readonly', (files) => files.getAllKeys()),
  write: (key: string, file: Blob): Promise<unknown> =>
    run('readwrite', (files) => files.put(file, key)),
  remove: (key: string): Promise<unknown> => run('readwrite', (files) => files.delete(key)),
}
