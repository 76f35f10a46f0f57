/// <reference types="node" />
import { dirname, resolve } from 'node:path'
import { defineConfig, type UserConfig } from 'vite'
import tests from '../../vitest.config.mts'

/**
 * Serves the page that shows the whole kit: `npx vite tests/kit`, then `/?size=1.6` for large type.
 * It draws with the same web versions of the packages as the screen tests do.
 */
const projects = (tests as unknown as { test: { projects: (UserConfig & { test: { name: string } })[] } }).test.projects
const screens = projects.find((project) => project.test.name === 'screens')
const rolldown = screens?.optimizeDeps?.rolldownOptions

/** The screen tests make do with the names of fonts; here they are drawn. */
const fonts = {
  name: 'fonts',
  resolveId: (id: string, importer?: string) =>
    /\.(ttf|png)$/.test(id) && importer ? `\0font:${resolve(dirname(importer), id)}.js` : null,
  load: (id: string) =>
    id.startsWith('\0font:') ? `module.exports = ${JSON.stringify(`/@fs${id.slice(6, -3)}`)}` : null,
}

export default defineConfig({
  root: import.meta.dirname,
  cacheDir: resolve(import.meta.dirname, '../../node_modules/.vite/kit'),
  resolve: screens?.resolve,
  define: { ...screens?.define, 'process.env.NODE_ENV': '"development"' },
  server: { fs: { allow: [resolve(import.meta.dirname, '../..')] } },
  optimizeDeps: {
    include: [
      'react',
      'react/jsx-dev-runtime',
      'react-dom/client',
      'react-native-web',
      'react-native-svg',
      'react-native-safe-area-context',
      'expo-linear-gradient',
      'expo-router',
      '@expo/vector-icons/Ionicons',
    ],
    rolldownOptions: { ...rolldown, plugins: [fonts] },
  },
})
