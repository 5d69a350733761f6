// A reload takes the page away, not the founder's work: files that wait for a message are kept beside it until they
// are sent. Where the browser keeps nothing, a reload loses them as ever.

const STORE = 'files'
const WEEK = 7 * 24 * 3_600_000

interface Kept<Held = unknown> {
  files: Held[]
  at: number
}

const settled = <Result>(request: IDBRequest<Result>) =>
  new Promise<Result>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

let opened: Promise<IDBDatabase> | undefined

function open(): Promise<IDBDatabase> {
  opened ??= (async () => {
    const request = indexedDB.open('qv-staged-files', 1)
    request.onupgradeneeded = () => request.result.createObjectStore(STORE)
    const database = await settled(request)
    await dropOld(database)
    return database
  })()
  return opened
}

/** What windows left behind that never came back. */
async function dropOld(database: IDBDatabase) {
  const store = database.transaction(STORE, 'readwrite').objectStore(STORE)
  const [keys, values] = await Promise.all([settled(store.getAllKeys()), settled<Kept[]>(store.getAll())])
  keys.forEach((key, index) => {
    if (Date.now() - values[index]!.at > WEEK) store.delete(key)
  })
}

const inStore = async <Result>(
  mode: IDBTransactionMode,
  use: (store: IDBObjectStore) => IDBRequest<Result>,
) => settled(use((await open()).transaction(STORE, mode).objectStore(STORE)))

export const readKeptFiles = <Held = File>(key: string): Promise<Held[]> =>
  inStore<Kept<Held> | undefined>('readonly', store => store.get(key)).then(
    kept => kept?.files ?? [],
    () => [],
  )

export function keepFiles(key: string, files: unknown[]) {
  const kept: Kept = { files, at: Date.now() }
  const change: Promise<unknown> =
    files.length > 0
      ? inStore('readwrite', store => store.put(kept, key))
      : inStore('readwrite', store => store.delete(key))
  change.catch(() => {})
}
