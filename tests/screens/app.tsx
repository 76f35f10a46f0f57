/// <reference types="vite/types/importMeta.d.ts" />
import { render } from '@testing-library/react'
import { ExpoRoot } from 'expo-router'

const modules = import.meta.glob('../../routes/**/*.tsx')
const byKey = Object.fromEntries(
  Object.entries(modules).map(([path, load]) => [path.replace('../../routes', '.'), load]),
)
const context = Object.assign((key: string) => byKey[key]?.(), {
  keys: () => Object.keys(byKey),
  resolve: (key: string) => key,
  id: 'routes',
})

/** Starts the whole app, with its real router, at the given address. Each route's file loads when it is first shown. */
export const openApp = (location: string) => render(<ExpoRoot context={context as never} location={location} />)
