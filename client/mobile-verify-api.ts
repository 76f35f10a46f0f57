import { web } from '@/client/requests/web'

/** Shows that a mobile number is the person's own: a code goes there and comes back. */
export const mobileVerifyApi = {
  sendCode: (phone: string): Promise<{ sent_to: string }> =>
    web<{ sent_to: string }>('/api/profile/mobile/send-code', { method: 'POST', body: { phone } }),

  /** A refusal's body may carry `expired`: then the code has run out. */
  verify: (code: string): Promise<{ mobile: string }> =>
    web<{ mobile: string }>('/api/profile/mobile/verify', { method: 'POST', body: { code } }),
}
