import { test } from 'vitest'
import { fillDemo } from '@/backend/demo'
import { demoId } from '@/backend/demo/ids-and-days'
import { signToken } from '@/backend/token'
import { testFirm } from '@/tests/firm'
const firm = await testFirm()
test('look', async () => {
  await fillDemo(firm.backend, 'xxxxxxxxx')
  for (const who of [1, 3]) {
  const token = await signToken(firm.backend, { sub: demoId('profiles', who), role: 'authenticated', email: 'a@b', aal: 'aal1' })
  for (const p of ['/money/proposals', '/money/proposals/pending', '/api/tasks/needs-you', '/api/comms', '/api/contacts/companies?include=people', `/api/projects/${demoId('projects', 7)}/diary`, `/api/projects/${demoId('projects', 7)}/defects`]) {
    const t = performance.now()
    const r = await firm.fetch(p, { headers: { authorization: `Bearer ${token}` } })
    const j = await r.json()
    console.log(p, r.status, Math.round(performance.now() - t), 'ms', JSON.stringify(Array.isArray(j) ? j.map((x: any) => [x.kind, x.amount, x.summary, x.created_at, x.decision_gate].join('|')) : j.conversations ? [j.conversations.map((c: any) => [c.title, c.lastPreview, c.lastAt, c.needsReply, c.unfiled].join('|')), j.drafts.map((d: any) => Object.values(d).join('|'))] : j.companies ? j.companies.length : j.entries ? j.entries.slice(0, 2) : j, null, 1))
  } }
}, 20000)
