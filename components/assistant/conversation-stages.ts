/**
 * What goes on in a conversation, one thing at a time:
 *
 *   idle       nothing                                                                    then opening, asking
 *   opening    a conversation is being loaded                                             then looking, idle
 *   asking     the person is asked whether the assistant may have their messages at all   then preparing, idle
 *   preparing  the message is shown, its files are read and its thread is made            then sending, idle
 *   sending    the message is on its way, and the service may not have it yet             then answering, finishing
 *   answering  the service has it, and the reply streams in                               then finishing
 *   finishing  the reply is over, but its last words may not wait to be spoken yet        then looking, idle
 *   looking    an answer is being written that the phone doesn't hear                     then idle
 *
 * The person may move on at any time, to another conversation or a new chat, and stop a message from "asking" on. They
 * may send the next one while nothing is asked, prepared, sent or answered.
 */
export type Stage = 'idle' | 'opening' | 'asking' | 'preparing' | 'sending' | 'answering' | 'finishing' | 'looking'

export interface Activity {
  stage: Stage
  /** What becomes of it when something else takes its place, or the person has stopped it. */
  leave?: (isStopped: boolean) => void
}

export interface Activities {
  stage: () => Stage
  /** Whether it still goes on. If not, nothing that comes of it is shown or spoken any more. */
  isCurrent: (activity: Activity) => boolean
  /** Takes the place of what went on. */
  begin: (activity: Activity) => void
  /** Nothing goes on any more. */
  end: () => void
  /** The person has stopped what went on. */
  stop: () => void
}

export function activities(): Activities {
  let current: Activity = { stage: 'idle' }

  function replace(next: Activity, isStopped: boolean): void {
    const left = current
    current = next
    left.leave?.(isStopped)
  }

  return {
    stage: () => current.stage,
    isCurrent: (activity) => activity === current,
    begin: (activity) => replace(activity, false),
    end: () => replace({ stage: 'idle' }, false),
    stop: () => replace({ stage: 'idle' }, true),
  }
}
