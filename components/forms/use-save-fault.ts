import { showAlert } from '@/client/platform/dialogs'
import { useIsShown } from '@/components/ui/use-is-shown'

/**
 * Tells on a screen, or in a sheet, why something wasn't saved. On a slow connection people leave it before the answer
 * comes: they are told in an alert with that title, or they would believe that it was saved.
 */
export function useSaveFault(show: (fault: string) => void): (title: string, fault: string) => void {
  const isShown = useIsShown()
  return (title, fault) => {
    if (isShown()) show(fault)
    else showAlert(title, fault)
  }
}
