import { act, fireEvent, screen } from '@testing-library/react'
import { router } from 'expo-router'
import { expect, test, vi } from 'vitest'
import { newId } from '@/domain/shared/tokens'
import { ROUTES } from '@/tests/every-route'
import { failNext, openApp } from '@/tests/screens/app'

test('a page that the phone does not have opens on the web, its question included', async () => {
  const goTo = vi.fn()
  const tab = { document: document.implementation.createHTMLDocument(), location: { replace: goTo } }
  vi.spyOn(window, 'open').mockReturnValue(tab as unknown as Window)
  await openApp('/ledger/2026?month=3&month=4', { as: 'manager' })
  expect(await screen.findByText("This page isn't on the phone yet.")).toBeTruthy()

  failNext('/api/auth/handoff', 500)
  fireEvent.click(screen.getByRole('button', { name: 'Open it on the web' }))
  await vi.waitFor(() => expect(goTo).toHaveBeenCalled(), 40_000)
  expect(goTo).toHaveBeenCalledWith(`${location.origin}/ledger/2026?month=3&month=4`)
})

test('every address of something that is not there says so, and an empty list never stands for it', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const GONE = /\b(any more|not found)\b/
  const places = ROUTES.filter(([file]) => file.includes('[')).map(([file]) => file.replace(/(\/index)?\.tsx$/, ''))
  const addresses = ['xyz', newId()].flatMap((id) =>
    [...places, 'tasks?projectId=[id]', 'comms?projectId=[id]'].map((place) => `/${place.replace(/\[\w+\]/g, id)}`),
  )
  await openApp('/projects', { as: 'owner' })
  await screen.findByRole('tab', { name: /Inbox/ })
  for (const address of addresses) {
    act(() => router.replace('/alerts'))
    expect(screen.queryByText(GONE)).toBeNull()
    act(() => router.replace(address as never))
    await screen.findByText(GONE).catch(() => expect.unreachable(`${address}: ${document.body.textContent}`))
  }
}, 60_000)
