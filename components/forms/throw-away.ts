import { confirm } from '@/client/platform/dialogs'

/** Asks before something goes that was never sent. `named` says what it is, where the question can't. */
export const isSureToThrowAway = (what = 'this', named?: string): Promise<boolean> =>
  confirm({
    title: `Throw ${what} away?`,
    message: `${named ? `${named}: ` : ''}Tarnel has no other copy of it.`,
    action: 'Throw away',
    destructive: true,
  })
