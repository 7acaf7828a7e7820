import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium, type Page } from 'playwright'
import { WebSocket } from 'undici'
import { PAGE_TIMEOUT_MS } from '#e2e/harness/openPage.ts'
import { untilOpen } from '#e2e/start/visitor.ts'
import { BROWSER_SETTING, findDesktopBrowser } from '#src/main/shell/browser/findDesktopBrowser.ts'

const POLL_MS = 10

interface BrowserTarget {
  url: string
  webSocketDebuggerUrl: string
}

/**
 * The built desktop program as `npm run desktop` starts it, with a data folder of its own. Its browser runs without a
 * display, and also listens on a port, so that a journey can use the window's page like any other.
 */
export class DesktopProcess {
  readonly folder = mkdtempSync(join(tmpdir(), 'kestrune-desktop-'))
  private child: ChildProcess | undefined

  /** `settings` say where the services are. The window shows the page that lies in `dist/page` of the working folder. */
  constructor(
    private readonly settings: Record<string, string>,
    private readonly workingFolder = '.',
  ) {
    const program = join(this.folder, 'browser.sh')
    const options = '--headless=new --remote-debugging-port=0'
    writeFileSync(program, `#!/bin/sh\nexec ${findDesktopBrowser(process.env)} "$@" ${options}\n`, { mode: 0o700 })
    // Otherwise the program would take over the links of the one that the user has installed.
    const desktopFolders = { XDG_DATA_HOME: join(this.folder, 'share'), XDG_CONFIG_HOME: join(this.folder, 'config') }
    this.settings = { ...settings, ...desktopFolders, [BROWSER_SETTING]: program, KESTRUNE_DATA_DIR: this.folder }
  }

  /** Every later start finds the same data. */
  start(): Promise<Page> {
    const page = connectToBrowser(join(this.folder, 'desktop', 'browser'))
    this.child = this.spawn()
    return page
  }

  /** The program starts nothing but its browser where the services run already. It is 0 while there is none. */
  get browserProcessId(): number {
    const id = this.child!.pid
    return Number(readFileSync(`/proc/${id}/task/${id}/children`, 'utf8').split(' ')[0])
  }

  /**
   * Runs code in the page of a window that the program has opened with cookies of its own, once there is one at an address
   * with this part. Playwright knows no such pages of a browser that it didn't start.
   */
  async evaluateInWebWindow(addressPart: string, code: string): Promise<void> {
    const [port] = readFileSync(join(this.folder, 'desktop', 'browser', 'DevToolsActivePort'), 'utf8').split('\n')
    const findTarget = async () => {
      const targets = (await (await fetch(`http://127.0.0.1:${port}/json`)).json()) as BrowserTarget[]
      return targets.find(({ url }) => url.includes(addressPart))
    }
    let target = await findTarget()
    while (!target) {
      await wait(POLL_MS)
      target = await findTarget()
    }
    const socket = new WebSocket(target.webSocketDebuggerUrl)
    await new Promise((resolve) => socket.addEventListener('open', resolve, { once: true }))
    const answered = new Promise((resolve) => socket.addEventListener('message', resolve, { once: true }))
    socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params: { expression: code } }))
    await answered
    socket.close()
  }

  /** Starts the program once more beside the first, and resolves with its exit code. */
  async startAgain(): Promise<number> {
    const [code] = await once(this.spawn(), 'exit')
    return code as number
  }

  async stop(signal: NodeJS.Signals = 'SIGTERM'): Promise<void> {
    if (this.child?.exitCode !== null || this.child.signalCode !== null) return
    const browserId = this.browserProcessId
    this.child.kill(signal)
    await once(this.child, 'exit')
    // A browser whose host was killed notices that by itself, a moment later.
    while (browserId && isRunning(browserId)) await wait(POLL_MS)
  }

  async close(): Promise<void> {
    await this.stop()
    rmSync(this.folder, { recursive: true, maxRetries: 10 })
  }

  private spawn(): ChildProcess {
    const env = { ...process.env, ...this.settings }
    return spawn(process.execPath, [resolve('dist/node/desktop.js')], {
      cwd: this.workingFolder,
      env,
      stdio: 'inherit',
    })
  }
}

export function isChartWindow(page: Page): boolean {
  return page.url().includes('mode=chart')
}

function isRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0)
  } catch {
    return false
  }
}

/** Gives the window its language, as a user's choice in the settings would. */
export async function showInLanguage(window: Page, locale: string): Promise<void> {
  await untilOpen(window)
  await window.evaluate(
    (preference) => localStorage.setItem('ks_locale_preference', preference),
    JSON.stringify({ locale, followSystem: false }),
  )
  await window.reload()
  await untilOpen(window)
}

/** The main page of a browser that is about to start on this profile. */
export async function connectToBrowser(profile: string): Promise<Page> {
  const portFile = join(profile, 'DevToolsActivePort')
  rmSync(portFile, { force: true })
  // The browser makes the file first and then writes the port and a path into it.
  while (!existsSync(portFile) || !readFileSync(portFile, 'utf8').includes('\n')) await wait(POLL_MS)
  const [port] = readFileSync(portFile, 'utf8').split('\n')
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { timeout: PAGE_TIMEOUT_MS })
  const [context] = browser.contexts()
  context!.setDefaultTimeout(PAGE_TIMEOUT_MS)
  // On a busy machine, chart windows may have come back by now.
  const main = context!.pages().find((page) => !isChartWindow(page))
  return main ?? (await context!.waitForEvent('page'))
}
