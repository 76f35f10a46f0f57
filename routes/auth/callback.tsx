import { Redirect } from 'expo-router'
import { useEffect, useState } from 'react'
import { signInPageFinished } from '@/client/identity'

/** A provider's sign-in page ends here when its link opens the app itself. */
export default function AuthCallback() {
  const [finished, setFinished] = useState(false)
  useEffect(() => {
    signInPageFinished.then(() => setFinished(true))
  }, [])
  return finished ? <Redirect href="/" /> : null
}
