import { RefreshControl, type RefreshControlProps } from 'react-native'
import { colors } from './theme'
import type { Load } from './use-load'

type Pullable = Pick<Load<unknown>, 'refreshing' | 'refresh'>

/** The scrolling view that it belongs to adds a style and, on some phones, itself as the child. */
export interface PullToRefreshProps extends Pick<RefreshControlProps, 'style' | 'children'> {
  of: Pullable | readonly Pullable[]
}

/** The `refreshControl` of a list or a scrolling view: a pull loads again what `useLoad` gave, one or several. */
export function PullToRefresh({ of, ...fromList }: PullToRefreshProps) {
  const loads = [of].flat()
  return (
    <RefreshControl
      {...fromList}
      refreshing={loads.some((load) => load.refreshing)}
      onRefresh={() => {
        for (const load of loads) load.refresh()
      }}
      tintColor={colors.accent}
      colors={[colors.accent]}
      progressBackgroundColor={colors.bgElevated}
    />
  )
}
