import { type Href, useRoute } from 'expo-router'
import { useContext } from 'react'
import { HeadPlace, type ScreenHead } from '@/components/ui/page-title'

/** The screen that somebody is at, as they are led back to it from elsewhere: its address, and what its head says. */
export interface Here extends ScreenHead {
  pathname: string
  params?: object
}

export const hrefOf = ({ pathname, params }: Here): Href => ({ pathname, params }) as Href

export function useHere(): () => Here {
  const { name, params } = useRoute()
  const head = useContext(HeadPlace)
  return () => ({ pathname: `/${name}`, params, ...head.current })
}
