import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { build } from 'vite'
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import type { Sender, ShellWindow, WindowEvents } from '../Shell.ts'
import { BrowserShell } from './BrowserShell.ts'
import { findDesktopBrowser } from './findDesktopBrowser.ts'

const PAGE = `<!doctype html><html><head><title>Test</title></head>
  <body style="background: #0f0f0f"><script src="/page.js"></script></body></html>`

/** The page answers the host's question whether it may close as the test says. */
const SCRIPT = `
  addEventListener('kestrune:close-request', (event) => {
    if (!globalThis.unsaved) return
    event.preventDefault()
    event.detail.refuse()
  })`

let linkScriptFile = ''

beforeAll(async () => {
  const outDir = mkdtempSync(join(tmpdir(), 'kestrune-bridge-'))
  await build({
    configFile: false,
    logLevel: 'error',
    build: {
      outDir,
      rolldownOptions: {
        input: 'src/main/shell/browser/page/main.ts',
        output: { format: 'iife', entryFileNames: 'bridge.js' },
      },
    },
  })
  linkScriptFile = join(outDir, 'bridge.js')
  return () => rmSync(outDir, { recursive: true })
})

async function openShell({ origins = [] as string[] } = {}) {
  const root = mkdtempSync(join(tmpdir(), 'kestrune-shell-'))
  const rendererFolder = join(root, 'renderer')
  mkdirSync(rendererFolder)
  writeFileSync(join(rendererFolder, 'index.html'), PAGE)
  writeFileSync(join(rendererFolder, 'page.js'), SCRIPT)
  const ended = vi.fn()
  const shell = new BrowserShell({
    program: findDesktopBrowser(process.env)!,
    userDataDir: join(root, 'desktop'),
    rendererFolder,
    linkScriptFile,
    version: '1.2.3',
    packaged: false,
    headless: true,
    endProcess: ended,
  })
  onTestFinished(async () => {
    if (ended.mock.calls.length === 0) shell.exit(0)
    await vi.waitFor(() => expect(ended).toHaveBeenCalled())
    rmSync(root, { recursive: true, maxRetries: 10 })
  })
  shell.hookRequests({
    csp: `default-src 'self'; connect-src 'self' ${origins.join(' ')}`,
    origins: new Set(origins),
    request: ({ headers }) => ({ ...headers, 'X-Origin': headers['Origin'] ?? '', Origin: 'kestrune://desktop' }),
    response: ({ headers }) => ({ ...headers, 'Access-Control-Allow-Origin': ['null'] }),
  })
  await shell.start({
    gpu: false,
    lang: 'en-GB',
    proxy: 'direct',
    userAgentSuffix: 'KestruneDesktop/1.2.3',
    pageMeta: { note: 'told' },
  })
  const openWindow = async () => {
    const window = await shell.createWindow({
      url: pathToFileURL(join(rendererFolder, 'index.html')).href,
      args: ['--ks-window-role=main'],
      bounds: { width: 1100, height: 700 },
      minSize: { width: 1024, height: 640 },
    })
    await happens(window, 'ready')
    return window
  }
  return { shell, ended, openWindow, rendererFolder }
}

function happens(window: ShellWindow, event: keyof WindowEvents) {
  return new Promise<unknown[]>((resolve) => window.once(event, (...values: unknown[]) => resolve(values)))
}

test('a page reaches the host through its bridge, and knows what the host has told it', async () => {
  const { shell, openWindow, rendererFolder } = await openShell()
  const heard = vi.fn()
  shell.handle('store:get', (from, key) => ({ from, key, missing: NaN }))
  shell.handle('store:keys', () => Promise.reject(new Error('locked')))
  shell.onMessage('tray:setTooltip', heard)
  const window = await openWindow()

  const pageUrl = pathToFileURL(join(rendererFolder, 'index.html')).href
  const from: Sender = { pageId: window.pageId, pageUrl, frameUrl: pageUrl }
  expect(
    await window.evaluate(`(async () => {
      const { from, key, missing } = await desktopBridge.storeGet('theme')
      desktopBridge.setTrayTooltip('hello')
      return {
        from, key, isNaN: Number.isNaN(missing), failed: await desktopBridge.storeKeys(),
        role: desktopBridge.capabilityRole, note: document.querySelector('meta[name=note]').content,
        agent: /KestruneDesktop.1/.test(navigator.userAgent), language: navigator.language,
        left: typeof kestruneSendToShell,
      }
    })()`),
  ).toEqual({
    from,
    key: 'theme',
    isNaN: true,
    failed: { error: 'locked' },
    role: 'main',
    note: 'told',
    agent: true,
    language: 'en-GB',
    left: 'undefined',
  })
  await expect.poll(() => heard.mock.calls).toEqual([[from, 'hello']])

  await window.evaluate(`void desktopBridge.onMaximizeChange((isMaximized) => { globalThis.heard = isMaximized })`)
  window.send('window:maximizeChange', true)
  await expect.poll(() => window.evaluate('globalThis.heard')).toBe(true)
})
