import { type RefObject, useCallback, useEffect, useRef } from 'react'
import {
  type LayoutChangeEvent,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  type ScrollView,
  View,
} from 'react-native'
import { Notice } from '@/components/ui'

/** What became of the last thing that was recorded. */
export interface Result {
  text: string
  ok: boolean
  /** The person sees it where they tapped, so the screen stays where it is. */
  quiet?: boolean
}

export type Reveal = (part: View) => void

/** It stands in one place for all buttons of a long screen, so it comes into sight by itself. */
export function ResultNotice({ result, reveal }: { result: Result | null; reveal: Reveal }) {
  const frame = useRef<View>(null)
  useEffect(() => {
    if (result && !result.quiet && frame.current) reveal(frame.current)
  }, [result, reveal])
  if (!result) return null
  return (
    <View ref={frame} collapsable={false}>
      <Notice
        tone={result.ok ? 'success' : 'red'}
        icon={result.ok ? 'checkmark-circle-outline' : 'alert-circle-outline'}
      >
        {result.text}
      </Notice>
    </View>
  )
}

/** For a column that scrolls: `reveal` moves it where a part of it is out of sight. */
export function useReveal(): {
  column: RefObject<ScrollView | null>
  content: RefObject<View | null>
  follow: Pick<React.ComponentProps<typeof ScrollView>, 'onScroll' | 'onLayout' | 'scrollEventThrottle'>
  reveal: Reveal
} {
  const column = useRef<ScrollView>(null)
  const content = useRef<View>(null)
  const seen = useRef({ top: 0, height: 0 })
  const reveal = useCallback((part: View) => {
    if (!content.current) return
    part.measureLayout(content.current, (_left, top, _width, height) => {
      const isInSight = top >= seen.current.top && top + height <= seen.current.top + seen.current.height
      // With some of what stands above it: a PIN that was wrong is typed there.
      if (!isInSight) column.current?.scrollTo({ y: Math.max(0, top - seen.current.height / 3), animated: true })
    })
  }, [])
  const follow = {
    scrollEventThrottle: 100,
    onScroll: ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
      seen.current.top = nativeEvent.contentOffset.y
    },
    onLayout: ({ nativeEvent }: LayoutChangeEvent) => {
      seen.current.height = nativeEvent.layout.height
    },
  }
  return { column, content, follow, reveal }
}
