import { router } from 'expo-router'
import { useEffect } from 'react'
import { Loading, Screen } from '@/components/ui'
import { useParams } from '@/components/ui/use-params'

/** Opens links from outside the app: a question for the assistant, or nothing but the wish to talk to it. */
export default function Ask() {
  const { q, voice } = useParams<{ q?: string; voice?: string }>()
  useEffect(() => {
    const prompt = (q ?? '').trim()
    const nonce = String(Date.now())
    const params = prompt ? { prompt, send: '1', nonce } : { voice: voice === '0' ? '0' : '1', nonce }
    router.replace({ pathname: '/(tabs)/chat', params })
  }, [q, voice])
  return (
    <Screen edges={['top', 'bottom']}>
      <Loading />
    </Screen>
  )
}
