import { routes as defects } from '@/backend/web/job-defects'
import { routes as diary } from '@/backend/web/job-diary'
import { routes as rfis } from '@/backend/web/job-rfis'
import { routes as variations } from '@/backend/web/job-variations'
import type { Route } from '@/backend/web/serving/route'

export const routes: Route[] = [...defects, ...diary, ...rfis, ...variations]
