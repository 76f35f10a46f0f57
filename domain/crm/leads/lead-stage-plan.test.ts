import { describe, expect, test } from 'vitest'
import {
  type LeadStagePlanInput,
  planLeadStageChange,
  validateLeadStageChange,
} from '@/domain/crm/leads/lead-stage-plan'

test.each([
  [{ new_stage: 'won' }, null],
  [{ pipeline_stage_id: 'x' }, null],
  [{ new_stage: 'constructor' }, 'Unknown stage "constructor". Stages: enquiry, site_visit'],
  [{}, 'Unknown stage "". Stages: '],
  [{ new_stage: 'lost' }, 'Marking a lead lost needs lost_reason: price, timing'],
  [{ new_stage: 'lost', lost_reason: 'Our price' }, 'Unknown lost_reason "Our price". Reasons: price'],
  [{ new_stage: 'won', follow_up_date: '5/3/2026' }, 'follow_up_date must be YYYY-MM-DD.'],
  [{ new_stage: 'won', reengage_date: '2026-3-5' }, 'reengage_date must be YYYY-MM-DD.'],
])('%j', (input, sentence) => {
  const refusal = validateLeadStageChange(input)
  if (sentence === null) expect(refusal).toBeNull()
  else expect(refusal).toContain(sentence)
})

const gone = {
  id: 's1',
  name: 'Gone',
  behaves_like: 'on_hold',
  pipeline_id: 'p1',
  probability_pct: 5,
  ends_relationship: true,
}
const plan = (input: Partial<LeadStagePlanInput>) => planLeadStageChange({ old_stage: 'negotiation', ...input })

describe('what becomes of a lead', () => {
  test('that is lost, and what is kept when it was lost before', () => {
    const loss = { new_stage: 'lost', lost_reason: 'price', lost_reason_notes: '10% dearer' }
    expect(plan({ ...loss, reengage_date: '2026-09-01' })).toEqual({
      updates: {
        stage: 'lost',
        lost_reason: 'price',
        lost_reason_notes: '10% dearer',
        follow_up_date: '2026-09-01',
      },
      activity: {
        type: 'status_change',
        content: 'Lead marked as Lost. Reason: Our price. 10% dearer',
        metadata: { stage_from: 'negotiation', stage_to: 'lost', lost_reason: 'price' },
      },
      close_follow_ups: true,
      follow_ups: [
        {
          title: 'Re-engagement check-in',
          due_date: '2026-09-01',
          details: 'Re-engagement follow-up after lost (price)',
          type: 'check_in',
        },
      ],
      won_value: null,
    })
    const again = plan({ ...loss, old_stage: 'lost' })
    expect(again.updates).not.toHaveProperty('follow_up_date')
    expect(again).toMatchObject({ updates: { lost_reason: 'price' }, close_follow_ups: false, follow_ups: [] })
  })

  test('that is won, at the price given or that of the newest quote', () => {
    const quotes = [{ status: 'accepted', contract_value: 900, created_at: '2026-03-01' }]
    const won = (latest_quote_value: string | number) =>
      planLeadStageChange({ old_stage: 'negotiation', new_stage: 'won', latest_quote_value }, quotes).won_value
    expect([won(''), won('1000.5'), won(0), won('x')]).toEqual([900, 1000.5, 0, 900])
  })

  test('that the caller believes to be won already', () => {
    expect(plan({ new_stage: 'won', old_stage: 'won', stored_stage: 'enquiry' }).close_follow_ups).toBe(true)
    expect(plan({ new_stage: 'won', old_stage: 'won', stored_stage: 'won' }).close_follow_ups).toBe(false)
  })

  test('whose customer has left', () => {
    const left = plan({
      target: gone,
      probability_pct: 5,
      churn_reason: 'Bankrupt',
      churn_reason_notes: ` ${'x'.repeat(600)}`,
    })
    expect(left.updates).toEqual({
      stage: 'on_hold',
      pipeline_stage_id: 's1',
      pipeline_id: 'p1',
      churn_reason: 'other',
      churn_reason_notes: 'x'.repeat(500),
    })
    expect(left.activity.content).toMatch(/^Moved to Gone: the customer has left\. Reason: .+\. xxx/)
  })

  test('that gets a price and a day to call', () => {
    const quoted = plan({ new_stage: 'quote_submitted', from_name: 'Pricing', follow_up_date: '2026-03-12' })
    expect(quoted.activity.content).toBe('Stage changed from Pricing to quote_submitted')
    expect(quoted.follow_ups).toMatchObject([{ title: 'Quote follow-up call', type: 'follow_up_call' }])
  })
})
