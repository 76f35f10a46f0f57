import { useNavigation } from 'expo-router'
import { usePreventRemove } from 'expo-router/react-navigation'
import { confirm } from '@/client/platform/dialogs'

/** A thumb in a glove soon hits the arrow: what is only on this phone doesn't go with the screen unasked. */
export const askToLeave = () =>
  confirm({
    title: 'Leave without saving?',
    message: 'What you took and typed here is lost.',
    action: 'Leave',
    destructive: true,
    cancel: 'Stay',
  })

export function useLeaveQuestion(isUnsaved: boolean): void {
  const navigation = useNavigation()
  usePreventRemove(isUnsaved, async ({ data }) => {
    if (await askToLeave()) navigation.dispatch(data.action)
  })
}
