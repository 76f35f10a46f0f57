import { useState, useSyncExternalStore } from 'react'
import { asFailedSave } from '@/client/api-error'
import { keptValue, onKeptChange } from '@/client/kept'
import { newSaveId, saveIdAfter, wasSavedBefore } from '@/client/save-id'

/** State that stays on the phone until it is cleared: see `client/kept.ts`. `initial` must stay the same record. */
export function useKept<Value>(name: string, initial: Value) {
  const kept = keptValue(name, initial)
  return { ...kept, value: useSyncExternalStore(onKeptChange, kept.read, kept.read) }
}

interface Filled<Values> {
  saveId: string
  /** Null while nothing was filled in. */
  values: Values | null
}

const isSame = (one: object, other: object): boolean => JSON.stringify(one) === JSON.stringify(other)

/** Whether something waits in the form of that name. It follows no change. */
export const isFilledIn = (name: string): boolean =>
  Boolean(keptValue<Filled<object> | null>(name, null).read()?.values)

/**
 * What a person fills in to save one thing, under a name that says what it is of ("defect <job>"):
 *
 *   const form = useForm(`rfi ${projectId}`, EMPTY_RFI)
 *   <Field value={form.values.question} onChangeText={(question) => form.change({ question })} />
 *   await form.send((saveId) => rfisApi.raise(projectId, newRfi(form.values), { saveId }))
 *
 * It is there again after the screen was left, the app closed or the session ended, until `send` has ended well or `clear`
 * throws it away. `send` fails as the request does, and `errorMessage` then says whether it may have gone through.
 *
 * Somebody may change what was saved without the phone's knowing, and save it again: they are told to look at what is
 * there first. `showSaved` brings it into their sight, where the screen has a list of such things.
 */
export function useForm<Values extends object>(name: string, empty: Values, showSaved?: () => Promise<unknown>) {
  const [first] = useState((): Filled<Values> => ({ saveId: newSaveId(), values: null }))
  const { value, read, set } = useKept(name, first)
  // It may be on its way since this screen was open the last time.
  const sending = useKept<string | null>(`${name} sending`, null)

  /** An older version of the app may have kept it, without what has been added to the form since. */
  const valuesOf = ({ values }: Filled<Values>): Values => (values ? { ...empty, ...values } : empty)
  const show = (next: Filled<Values>) => set(next, next.values !== null)
  const clear = (only = read().saveId) => {
    if (read().saveId === only) show({ saveId: newSaveId(), values: null })
  }
  const fill = (values: Values, saveId: string) => show({ saveId, values: isSame(values, empty) ? null : values })
  return {
    values: valuesOf(value),
    saveId: value.saveId,
    isEmpty: value.values === null,
    isSending: sending.value === value.saveId,
    change: (change: Partial<Values>) => {
      const now = read()
      fill({ ...valuesOf(now), ...change }, now.saveId)
    },
    /** Adds to a list of the form, whatever has been added to it since this was drawn. */
    add: <Key extends keyof Values>(key: Key, items: Values[Key] & readonly unknown[]) => {
      const now = read()
      const values = valuesOf(now)
      fill({ ...values, [key]: [...(values[key] as readonly unknown[]), ...items] }, now.saveId)
    },
    /** Given a `saveId`, it leaves alone what has been begun since. */
    clear,
    /** `left`: what stays of what stands in the form afterwards; usually nothing does. */
    send: async <Answer>(
      save: (saveId: string) => Promise<Answer>,
      left?: (now: Values) => Values,
    ): Promise<Answer> => {
      const { saveId } = read()
      const isStillIt = () => read().saveId === saveId
      sending.set(saveId, false)
      try {
        const answer = await save(saveId)
        if (isStillIt()) fill(left?.(valuesOf(read())) ?? empty, newSaveId())
        return answer
      } catch (failure) {
        if (isStillIt()) show({ ...read(), saveId: saveIdAfter(failure, saveId) })
        if (wasSavedBefore(failure)) await showSaved?.()
        throw asFailedSave(failure)
      } finally {
        sending.set((now) => (now === saveId ? null : now), false)
      }
    },
  }
}
