/** A page's own addresses of files end with the page, so their bytes go into the browser's database. */
const STORE = 'files'

let opened: Promise<IDBDatabase> | undefined

const settled = <Result>(request: IDBRequest<Result>): Promise<Result> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

async function openDatabase(): Promise<IDBDatabase> {
  const request = indexedDB.open('tarnel.kept', 1)
  request.onupgradeneeded = () => request.result.createObjectStore(STORE)
  const database = await settled(request)
  // A browser may close it while the page lives, as Safari does in the background.
  database.onclose = () => {
    opened = undefined
  }
  return database
}

async function files(mode: IDBTransactionMode): Promise<IDBObjectStore> {
  opened ??= openDatabase().catch((failure) => {
    opened = undefined // the next one tries again
    throw failure
  })
  return (await opened).transaction(STORE, mode).objectStore(STORE)
}

/** A browser reads a `Blob` only where it is shown or sent. A private window of Safari stores none, but its bytes. */
type KeptFile = Blob | { bytes: ArrayBuffer; type: string }

/** A browser without room takes a file at first, and gives it up when the transaction ends. */
async function store(name: string, file: KeptFile): Promise<void> {
  const place = await files('readwrite')
  place.put(file, name)
  await new Promise<void>((resolve, reject) => {
    place.transaction.oncomplete = () => resolve()
    place.transaction.onabort = () => reject(place.transaction.error)
  })
}

/** A file has one address, whoever asks for it. They do at each letter that is typed in another tab. */
const addresses = new Map<string, string>()

export const keptFiles = {
  keep: async (name: string, address: string): Promise<void> => {
    const file = await (await fetch(address)).blob()
    await store(name, file).catch(async () => store(name, { bytes: await file.arrayBuffer(), type: file.type }))
  },
  address: async (name: string): Promise<string | null> => {
    const known = addresses.get(name)
    if (known) return known
    const kept: KeptFile | undefined = await settled((await files('readonly')).get(name))
    if (!kept) return null
    const file = kept instanceof Blob ? kept : new Blob([kept.bytes], { type: kept.type })
    const address = addresses.get(name) ?? URL.createObjectURL(file)
    addresses.set(name, address)
    return address
  },
  names: async (): Promise<string[]> => (await settled((await files('readonly')).getAllKeys())).map(String),
  remove: async (name: string): Promise<void> => {
    await settled((await files('readwrite')).delete(name))
    addresses.delete(name)
  },
}
