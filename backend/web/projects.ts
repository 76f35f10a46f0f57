import { routes as diary } from '@/backend/web/job-diary'
import { routes as records } from '@/backend/web/job-records'
import { routes as variations } from '@/backend/web/job-variations'
import type { Route } from '@/backend/web/route'

export const routes: Route[] = [...diary, ...records, ...variations]
