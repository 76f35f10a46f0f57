import type { Backend, Claims, Sql } from '@/backend/services'
import { opensFile, signedLink } from '@/backend/storage/signed-links'
import { bytesOf, dropBytes, keepBytes } from '@/backend/storage/stored-bytes'
import { callerOf } from '@/backend/token'
import { BadRequest, FORM_LIMIT, readBytes, readForm, readJson } from '@/backend/web/serving/bodies'

/*
 * Stored files, as far as the app's client uses them. Each has a row in `storage.objects`, read and written with the
 * caller's own rights, so that the row access rules say who reaches which folder.
 */

interface StoredObject {
  id: string
  name: string
  version: string
  metadata: { size: number; mimetype: string; cacheControl: string; eTag: string }
  created_at: Date
  updated_at: Date
}

interface Call {
  backend: Backend
  request: Request
  url: URL
  caller: Claims | null
  bucket: string
  name: string
}

class StorageFault extends Error {
  constructor(
    readonly status: number,
    readonly error: string,
    message: string,
  ) {
    super(message)
  }
}

const fail = (status: number, error: string, message: string): never => {
  throw new StorageFault(status, error, message)
}

/** What a hosted project takes as a name: a file called otherwise would fail only there. */
const NAME = /^[\w/!\-.*'() &$@=;:+,?]{1,1024}$/

function checkedName(name: string): string {
  const parts = name.split('/')
  const sound = NAME.test(name) && parts.every((part) => part !== '' && part !== '.' && part !== '..')
  return sound ? name : fail(400, 'InvalidKey', `Invalid key: ${name}`)
}

const asCaller = <T>({ backend, caller }: Call, work: (sql: Sql) => Promise<T>) => backend.asCaller(caller, work)

const COLUMNS = 'id, name, version, metadata, created_at, updated_at'

async function objectOf(call: Call): Promise<StoredObject> {
  const { rows } = await asCaller(call, (sql) =>
    sql.query<StoredObject>(`select ${COLUMNS} from storage.objects where bucket_id = $1 and name = $2`, [
      call.bucket,
      call.name,
    ]),
  )
  return rows[0] ?? fail(404, 'not_found', 'Object not found')
}

// Writing ------------------------------------------------------------------------------------------------------------

async function sentFile(request: Request) {
  const type = request.headers.get('content-type') ?? 'application/octet-stream'
  if (!type.startsWith('multipart/form-data')) {
    const cache = request.headers.get('cache-control') ?? 'no-cache'
    return { bytes: await readBytes(request, FORM_LIMIT), type, cache }
  }
  const form = await readForm(request)
  const file = form.allFiles[0] ?? fail(400, 'InvalidRequest', 'The form holds no file.')
  return {
    bytes: new Uint8Array(await file.arrayBuffer()),
    type: file.type || 'application/octet-stream',
    cache: `max-age=${Number(form.text('cacheControl')) || 3600}`,
  }
}

const REPLACE = `on conflict (bucket_id, name) do update
  set version = excluded.version, metadata = excluded.metadata, updated_at = excluded.updated_at`

async function upload(call: Call): Promise<unknown> {
  const { backend, request, bucket, caller } = call
  const name = checkedName(call.name)
  const { bytes, type, cache } = await sentFile(request)
  const replaces = request.method === 'PUT' || request.headers.get('x-upsert') === 'true'
  const version = await keepBytes(backend, bytes)
  const metadata = { size: bytes.length, mimetype: type, cacheControl: cache, eTag: `"${version}"` }
  const values = [bucket, name, version, metadata, caller?.sub ?? null, backend.now()]
  const write = asCaller(call, async (sql) => {
    const before = replaces
      ? await sql.query<{ version: string }>(
          'select version from storage.objects where bucket_id = $1 and name = $2 for update',
          [bucket, name],
        )
      : null
    const { rows } = await sql.query<{ id: string }>(
      `insert into storage.objects (bucket_id, name, version, metadata, owner, owner_id, created_at, updated_at)
       values ($1, $2, $3, $4, $5::uuid, $5::uuid::text, $6, $6) ${replaces ? REPLACE : ''} returning id`,
      values,
    )
    return { id: rows[0]?.id, old: before?.rows[0]?.version }
  })
  const { id, old } = await write.catch(async (error: unknown) => {
    await dropBytes(backend, [version])
    throw error
  })
  await dropBytes(backend, [old])
  return { Id: id, Key: `${bucket}/${name}` }
}

async function remove(call: Call): Promise<unknown> {
  const { prefixes } = await readJson(call.request)
  if (!Array.isArray(prefixes)) return fail(400, 'InvalidRequest', '"prefixes" must be a list of names.')
  const { rows } = await asCaller(call, async (sql) => {
    // Nobody but this service deletes these rows.
    await sql.query(`select set_config('storage.allow_delete_query', 'true', true)`)
    return sql.query<StoredObject>(
      `delete from storage.objects where bucket_id = $1 and name = any($2::text[]) returning ${COLUMNS}`,
      [call.bucket, prefixes.map(String)],
    )
  })
  await dropBytes(
    call.backend,
    rows.map((row) => row.version),
  )
  return rows.map((row) => ({ ...row, bucket_id: call.bucket }))
}

// Reading ------------------------------------------------------------------------------------------------------------

/**
 * The app is served from this address too, and a stored page must not run as one of its own: these types open in a
 * browser, all others are saved to a file.
 */
const OPENS =
  /^(?:application\/pdf|text\/plain|image\/(?:png|jpeg|gif|webp|avif|heic|heif|bmp|tiff)|(?:audio|video)\/[\w.+-]+)$/
/** Keeps only the character set. Browsers would take "image/png;,text/html" for a page. */
const CHARSET = /;\s*charset="?([\w-]+)/i
/** A picture too, but one that can hold scripts: it shows inside a page, and is saved when it is opened by itself. */
const DRAWING = 'image/svg+xml'

function typeToSend(stored: string): { type: string; opens: boolean } {
  const type = stored.split(';')[0]?.trim().toLowerCase() ?? ''
  if (!OPENS.test(type)) return { type: type === DRAWING ? DRAWING : 'application/octet-stream', opens: false }
  const charset = type === 'text/plain' && CHARSET.exec(stored)?.[1]
  return { type: charset ? `${type}; charset=${charset}` : type, opens: true }
}

async function send(call: Call, object: StoredObject): Promise<Response> {
  const { metadata } = object
  const download = call.url.searchParams.get('download')
  const { type, opens } = typeToSend(metadata.mimetype)
  const headers = new Headers({
    'content-type': type,
    'content-length': String(metadata.size),
    'cache-control': metadata.cacheControl,
    'last-modified': object.updated_at.toUTCString(),
    'x-content-type-options': 'nosniff',
    etag: metadata.eTag,
  })
  if (!opens) headers.set('content-security-policy', "sandbox; default-src 'none'; style-src 'unsafe-inline'")
  if (download !== null || !opens) {
    const name = encodeURIComponent(download || (object.name.split('/').at(-1) ?? ''))
    headers.set('content-disposition', `attachment; filename*=UTF-8''${name}`)
  }
  if (call.request.method === 'HEAD') return new Response(null, { headers })
  const bytes = await bytesOf(call.backend, object.version)
  return bytes ? new Response(bytes, { headers }) : fail(404, 'not_found', 'Object not found')
}

const download = async (call: Call) => send(call, await objectOf(call))

async function openSigned(call: Call): Promise<Response> {
  const { backend, bucket, name } = call
  const valid = await opensFile(backend, call.url.searchParams.get('token') ?? '', bucket, name)
  if (!valid) fail(400, 'InvalidSignature', 'This link has expired or is not valid.')
  return send(call, await objectOf({ ...call, caller: { sub: '', role: 'service_role', exp: 0 } }))
}

async function sign(call: Call): Promise<unknown> {
  const { backend, bucket } = call
  const { expiresIn, paths } = await readJson(call.request)
  const seconds = Number(expiresIn)
  if (!Number.isInteger(seconds) || seconds < 1)
    return fail(400, 'InvalidRequest', '"expiresIn" must be a number of seconds.')
  if (call.name) {
    const { name } = await objectOf(call)
    return { signedURL: await signedLink(backend, bucket, name, seconds) }
  }
  if (!Array.isArray(paths)) return fail(400, 'InvalidRequest', '"paths" must be a list of names.')
  const { rows } = await asCaller(call, (sql) =>
    sql.query<{ name: string }>('select name from storage.objects where bucket_id = $1 and name = any($2::text[])', [
      bucket,
      paths.map(String),
    ]),
  )
  const found = new Set(rows.map((row) => row.name))
  return Promise.all(
    paths.map(String).map(async (path) => {
      if (found.has(path)) return { path, error: null, signedURL: await signedLink(backend, bucket, path, seconds) }
      return { path, error: 'Either the object does not exist or you do not have access to it', signedURL: null }
    }),
  )
}

const ORDERS = new Map([
  ['name', 'name'],
  ['created_at', 'created_at'],
  ['updated_at', 'updated_at'],
  ['last_accessed_at', 'last_accessed_at'],
])

/** Lists one level of a folder: its files, and its folders, which have no id. */
async function list(call: Call): Promise<unknown> {
  const { prefix, limit, offset, search, sortBy } = await readJson(call.request)
  const folder = typeof prefix === 'string' ? prefix.replace(/^\/+|\/+$/g, '') : ''
  const sort = (sortBy ?? {}) as { column?: unknown; order?: unknown }
  const column = ORDERS.get(String(sort.column ?? 'name')) ?? fail(400, 'InvalidRequest', 'This order is not known.')
  const whole = (value: unknown, otherwise: number) =>
    Number.isInteger(value) && Number(value) >= 0 ? Number(value) : otherwise
  const { rows } = await asCaller(call, (sql) =>
    sql.query(
      `with inside as (
         select *, substr(name, length($2) + 1) as rest from storage.objects where bucket_id = $1 and starts_with(name, $2)
       ), entries as (
         select rest as name, id, created_at, updated_at, last_accessed_at, metadata from inside where strpos(rest, '/') = 0
         union all
         select distinct split_part(rest, '/', 1), null::uuid, null::timestamptz, null::timestamptz, null::timestamptz, null::jsonb
         from inside where strpos(rest, '/') > 0
       )
       select * from entries where strpos(lower(name), lower($3)) > 0
       order by ${column} ${sort.order === 'desc' ? 'desc' : 'asc'} nulls first, name limit $4 offset $5`,
      [
        call.bucket,
        folder && `${folder}/`,
        typeof search === 'string' ? search : '',
        Math.min(whole(limit, 100), 1000),
        whole(offset, 0),
      ],
    ),
  )
  return rows
}

// The way in ---------------------------------------------------------------------------------------------------------

/** The longer beginnings stand first: what is left after one is the bucket and the name. */
const OPERATIONS: [method: string, beginning: string, run: (call: Call) => Promise<unknown>][] = [
  ['POST', 'object/sign/', sign],
  ['GET', 'object/sign/', openSigned],
  ['POST', 'object/list/', list],
  ['GET', 'object/authenticated/', download],
  ['GET', 'object/', download],
  ['HEAD', 'object/', download],
  ['POST', 'object/', upload],
  ['PUT', 'object/', upload],
  ['DELETE', 'object/', remove],
]

const refused = (status: number, error: string, message: string) =>
  Response.json({ statusCode: String(status), error, message }, { status })

function answerError(error: unknown, address: string): Response {
  if (error instanceof StorageFault) return refused(error.status, error.error, error.message)
  if (error instanceof BadRequest) return refused(error.status, 'InvalidRequest', error.message)
  const code = error instanceof Error && 'code' in error ? error.code : null
  if (code === '42501') return refused(403, 'Unauthorized', 'new row violates row-level security policy')
  if (code === '23505') return refused(409, 'Duplicate', 'The resource already exists')
  if (code === '23503') return refused(404, 'Bucket not found', 'Bucket not found')
  console.error(`[storage] ${address} failed`, error)
  return refused(500, 'InternalError', 'The file service failed.')
}

export async function handleStorage(backend: Backend, request: Request): Promise<Response> {
  const url = new URL(request.url)
  const address = url.pathname.replace(/^\/storage\/v1\//, '')
  const found = OPERATIONS.find(([method, beginning]) => method === request.method && address.startsWith(beginning))
  if (!found) return refused(404, 'not_found', 'The local backend has no such file call.')
  const [, beginning, run] = found
  try {
    const caller = await callerOf(backend, request)
    if (typeof caller === 'string') fail(401, 'Unauthorized', caller === 'expired' ? 'jwt expired' : 'Invalid JWT')
    const [bucket = '', ...name] = decodeURIComponent(address.slice(beginning.length)).split('/')
    const call = { backend, request, url, caller: caller as Claims | null, bucket, name: name.join('/') }
    const answer = await run(call)
    return answer instanceof Response ? answer : Response.json(answer)
  } catch (error) {
    if (error instanceof URIError) return refused(400, 'InvalidKey', 'The address could not be read.')
    return answerError(error, `${request.method} ${address}`)
  }
}
