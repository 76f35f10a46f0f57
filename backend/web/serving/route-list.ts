import type { Route } from '@/backend/web/serving/route'
import { compareCodes } from '@/domain/shared/lists'

interface Entry {
  method: string
  segments: string[]
  route: Route
}

export interface Found {
  route: Route
  params: Record<string, string>
}

/** Written-out segments go before named ones, so that "/api/contacts/people" is not read as the contact "people". */
const order = (entry: Entry) => entry.segments.map((segment) => (segment.startsWith(':') ? '1' : '0')).join('')

export function listRoutes(routes: Route[]): Entry[] {
  const seen = new Set<string>()
  const entries = routes.map((route) => {
    const [method = '', path = ''] = route.address.split(' ')
    const same = route.address.replace(/:[^/]+/g, ':')
    if (seen.has(same)) throw new Error(`Two routes answer ${route.address}.`)
    seen.add(same)
    return { method, segments: path.split('/').slice(1), route }
  })
  return entries.sort((one, other) => compareCodes(order(one), order(other)))
}

function decoded(segment: string): string | null {
  try {
    return decodeURIComponent(segment)
  } catch {
    return null
  }
}

/** The route for a path; with no method, whichever method it has. */
export function findRoute(entries: Entry[], method: string | null, path: string): Found | null {
  const segments = path.split('/').slice(1)
  for (const entry of entries) {
    if ((method !== null && entry.method !== method) || entry.segments.length !== segments.length) continue
    const params: Record<string, string> = {}
    const fits = entry.segments.every((wanted, index) => {
      const value = decoded(segments[index] ?? '')
      if (!wanted.startsWith(':')) return value === wanted
      if (!value) return false
      params[wanted.slice(1)] = value
      return true
    })
    if (fits) return { route: entry.route, params }
  }
  return null
}
