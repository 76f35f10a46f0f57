import type { Backend } from '@/backend/services'

export async function handleStorage(_backend: Backend, _request: Request): Promise<Response> {
  return Response.json({ statusCode: '404', error: 'not_found', message: 'Not found' }, { status: 404 })
}
