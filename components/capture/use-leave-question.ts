import { useNavigation } from 'expo-router'
import { usePreventRemove } from 'expo-router/react-navigation'
import { confirm } from '@/client/platform/dialogs'

const stay = { destructive: true, cancel: 'Stay' }

/** From a paper's form to the photo that it is about. */
export const askToGoBack = () =>
  confirm({ title: 'Go back without saving?', message: 'What you typed here is lost.', action: 'Go back', ...stay })

/** A thumb in a glove soon hits the arrow: what is only on this phone doesn't go with the screen unasked. */
export function useLeaveQuestion(isUnsaved: boolean): void {
  const navigation = useNavigation()
  usePreventRemove(isUnsaved, async ({ data }) => {
    const question = { title: 'Leave without saving?', message: 'What you took and typed here is lost.' }
    if (await confirm({ ...question, action: 'Leave', ...stay })) navigation.dispatch(data.action)
  })
}
