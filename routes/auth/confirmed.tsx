import { router } from 'expo-router'
import { useEffect } from 'react'
import { signInAfterConfirmation } from '@/client/identity'
import { Loading, Screen } from '@/components/ui'

/** The screen that the link in the confirmation e-mail opens on the phone. */
export default function AuthConfirmed() {
  useEffect(() => {
    let isOpen = true
    signInAfterConfirmation()
      .catch(() => false)
      .then((signedIn) => {
        if (isOpen) router.replace(signedIn ? '/' : '/(auth)/login?confirmed=1')
      })
    return () => {
      isOpen = false
    }
  }, [])
  return (
    <Screen edges={['top', 'bottom']}>
      <Loading />
    </Screen>
  )
}
