import { showAlert } from '@/client/platform/dialogs'
import { useIsShown } from '@/components/ui/use-is-shown'

/**
 * Tells in a sheet why its save failed. On a slow connection people close it before the answer comes: they are told in an
 * alert, or they would believe that it was saved.
 */
export function useSaveFault(title: string, setFault: (fault: string) => void): (fault: string) => void {
  const isShown = useIsShown()
  return (fault) => {
    if (isShown()) setFault(fault)
    else showAlert(title, fault)
  }
}
