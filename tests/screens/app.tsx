/// <reference types="vite/types/importMeta.d.ts" />
import { fireEvent, render, screen } from '@testing-library/react'
import { ExpoRoot } from 'expo-router'
import { supabase } from '@/client/requests/supabase'
import type { PersonName } from '@/tests/firm'
import { currentFirm } from '@/tests/screens/requests'

export { failNext, holdAnswers, loseAnswer } from '@/tests/screens/requests'

const modules = import.meta.glob('../../routes/**/*.tsx')
const byKey = Object.fromEntries(
  Object.entries(modules).map(([path, load]) => [path.replace('../../routes', '.'), load]),
)
const context = Object.assign((key: string) => byKey[key]?.(), {
  keys: () => Object.keys(byKey),
  resolve: (key: string) => key,
  id: 'routes',
})

/**
 * Starts the whole app, with its real router and requests, at the given address and signed in as one of the people of
 * `testFirm()`; without `as`, nobody is. Rows that the screen needs are added before: `await firm.add('projects', …)`.
 */
export async function openApp(location: string, { as }: { as?: PersonName } = {}) {
  if (as) {
    const { error } = await supabase.auth.setSession({
      access_token: currentFirm().phoneToken(as),
      refresh_token: 'none',
    })
    if (error) throw error
  }
  return render(<ExpoRoot context={context as never} location={location} />)
}

export const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))

/** Types into the field with that label. */
export const type = (label: string, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } })

/** Types into the field with that placeholder. */
export const write = (place: string, value: string) =>
  fireEvent.change(screen.getByPlaceholderText(place), { target: { value } })
