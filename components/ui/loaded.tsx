import type { ReactNode } from 'react'
import { ScrollView, type StyleProp, type ViewStyle } from 'react-native'
import { PullToRefresh } from './pull-to-refresh'
import { ErrorState, Loading } from './states'
import { spacing } from './theme'
import type { Load } from './use-load'

interface LoadedProps<T> {
  from: Load<T>
  children: (data: T) => ReactNode
}

/** What `useLoad` gave: a spinner, then the data, or the reason why there is none, with a retry. */
export function Loaded<T>({ from, children }: LoadedProps<T>) {
  if (from.data !== undefined) return children(from.data)
  return from.error === null ? <Loading /> : <ErrorState message={from.error} onRetry={from.reload} />
}

interface LoadedScrollProps<T> extends LoadedProps<T> {
  /** The style of the column inside. */
  style?: StyleProp<ViewStyle>
}

/** Shows loaded data in a scrolling column that can be pulled to load it again. */
export const LoadedScroll = <T,>({ from, children, style }: LoadedScrollProps<T>) => (
  <Loaded from={from}>
    {(data) => (
      <ScrollView
        keyboardShouldPersistTaps="handled"
        refreshControl={<PullToRefresh of={from} />}
        contentContainerStyle={[{ padding: spacing.md, paddingBottom: spacing.xl }, style]}
      >
        {children(data)}
      </ScrollView>
    )}
  </Loaded>
)
