/* Browsers send the files of a form from where they are. */
import type { FormToSend } from '@/client/platform/send-form'

export const sendForm = (address: string, form: FormToSend): Promise<Response> =>
  fetch(address, { ...form, method: 'POST', redirect: 'manual' })
