import { routes as diary } from '@/backend/web/job-diary'
import { routes as records } from '@/backend/web/job-records'
import type { Route } from '@/backend/web/route'

export const routes: Route[] = [...diary, ...records]
