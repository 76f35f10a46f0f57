import type { Route } from '@/backend/web/serving/route'

export const routes: Route[] = []
