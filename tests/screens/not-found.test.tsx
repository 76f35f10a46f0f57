import { fireEvent, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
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
