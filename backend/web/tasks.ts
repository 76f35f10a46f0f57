import type { Route } from '@/backend/web/route'

export const routes: Route[] = []
