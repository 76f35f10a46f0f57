import { Redirect } from 'expo-router'
import { useEffect, useState } from 'react'
import { signInPageFinished } from '@/client/identity'

/** Where no sign-in waits for the link: a phone has closed the app since, so the person is told to begin again. */
const NEXT = process.env.EXPO_OS === 'web' ? '/' : '/(auth)/login?interrupted=1'

/** A provider's sign-in page ends here when its link opens the app itself. */
export default function AuthCallback() {
  const [finished, setFinished] = useState(false)
  useEffect(() => {
    signInPageFinished.then(() => setFinished(true))
  }, [])
  return finished ? <Redirect href={NEXT} /> : null
}
