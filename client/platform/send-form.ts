/*
 * Sends a form with files. The `fetch` of phones reads every file of a form into the app's memory, ten photos at once;
 * this older kind of request takes their addresses, and the phone sends them from where they are.
 */

export interface FormToSend {
  headers: Record<string, string>
  body: FormData
  /** The signal that ends the request. */
  signal: AbortSignal
}

/** This kind of request follows every redirect, and tells only where it ended. */
const wasSentOn = (address: string, answeredBy: string): boolean =>
  answeredBy !== '' && new URL(answeredBy).pathname !== new URL(address).pathname

/** What a phone's form gives its request. */
interface PhonePart {
  fieldName: string
  headers: Record<string, string>
  /** The file's address. Only a file has one. */
  uri?: string
  name?: string
}

/**
 * A phone writes a file's name as in an address, and "Site plan.pdf" would arrive as "Site%20plan.pdf". Here it stands as
 * browsers write it.
 */
const withPlainName = (part: PhonePart): PhonePart => {
  if (part.uri === undefined || part.name === undefined) return part
  const name = part.name.replace(/["\r\n]/g, encodeURIComponent)
  const disposition = `form-data; name="${part.fieldName}"; filename="${name}"`
  return { ...part, headers: { ...part.headers, 'content-disposition': disposition } }
}

const partsOf = (form: FormData) => (form as unknown as { getParts: () => PhonePart[] }).getParts().map(withPlainName)

/** A redirect comes back as one, not followed. */
export const sendForm = (address: string, { headers, body, signal }: FormToSend): Promise<Response> =>
  new Promise((resolve, reject) => {
    const request = new XMLHttpRequest()
    request.open('POST', address)
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
    request.onload = () => {
      const { status, responseText, responseURL } = request
      if (wasSentOn(address, responseURL ?? '')) return resolve(new Response(null, { status: 302 }))
      const headers = { 'content-type': request.getResponseHeader('content-type') ?? '' }
      resolve(new Response(responseText || null, { status, headers }))
    }
    request.onerror = () => reject(new Error('The form was not sent.'))
    // When the phone itself gives the connection up, that is all it tells.
    request.ontimeout = request.onerror
    signal.addEventListener('abort', () => request.abort())
    request.send({ formData: partsOf(body) } as unknown as FormData)
  })
