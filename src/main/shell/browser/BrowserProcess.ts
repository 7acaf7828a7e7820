import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { HAS_OWN_PROCESS_GROUP } from '#src/main/runMode.ts'
import type { StartOptions } from '#src/main/shell/Shell.ts'
import { DevTools } from './DevTools.ts'

export interface ProcessOptions extends Pick<StartOptions, 'gpu' | 'lang' | 'proxy'> {
  /** The path of the browser's program. */
  program: string
  /** The browser's profile and everything else that it writes lie in this folder. */
  folder: string
  /** For tests, which have no display. */
  headless?: boolean
  /** Where names lead, as the browser's switch for it spells that. */
  resolverRule: string
}

export interface BrowserEnd {
  exitCode: number
  /** It ended by a fault of its own, and nobody has killed it. */
  hasCrashed: boolean
}

const CRASH_SIGNALS: NodeJS.Signals[] = ['SIGABRT', 'SIGBUS', 'SIGFPE', 'SIGILL', 'SIGSEGV', 'SIGTRAP']

/**
 * A browser whose host was killed needs a moment to notice. Until it has ended, a new one on the same profile gives way
 * to it.
 */
const PREDECESSOR_WAIT_MS = 10_000
const PREDECESSOR_POLL_MS = 100

const MAX_CLOSING_MS = 10_000

/** What a browser offers to people who browse, and a program's window has no use for. */
const UNWANTED_FEATURES = [
  'Translate',
  'MediaRouter',
  'OptimizationHints',
  'GlobalMediaControls',
  // It would try each refused address a second time.
  'HttpsUpgrades',
]

const PREFERENCES = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  translate: { enabled: false },
}

/** The installed browser, started with a profile of its own. It listens on no port, and ends with this process. */
export class BrowserProcess {
  readonly devTools: DevTools
  /** Resolves when the process has ended, by itself or not. */
  readonly ended: Promise<BrowserEnd>

  userAgent = ''

  private constructor(private readonly child: ChildProcess) {
    const [input, output] = child.stdio.slice(3) as unknown as [Writable, Readable]
    this.devTools = new DevTools(input, output)
    this.ended = once(child, 'exit').then(([code, signal]) => ({
      exitCode: (code as number | null) ?? 1,
      hasCrashed: CRASH_SIGNALS.includes(signal as NodeJS.Signals) || (process.platform === 'win32' && code !== 0),
    }))
  }

  static async start(options: ProcessOptions): Promise<BrowserProcess> {
    const profile = join(options.folder, 'browser')
    writePreferences(join(profile, 'Default'))
    if (process.platform === 'linux') writeMenuTools(toolsFolder(options))
    const deadline = Date.now() + PREDECESSOR_WAIT_MS
    while (true) {
      const child = spawn(options.program, argumentsFor(profile, options), {
        env: environmentFor(options),
        stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
        detached: HAS_OWN_PROCESS_GROUP,
      })
      await once(child, 'spawn')
      const browser = new BrowserProcess(child)
      const version = await browser.devTools.browser.send('Browser.getVersion').catch(() => undefined)
      browser.userAgent = version?.userAgent ?? ''
      if (version) return browser
      if (Date.now() > deadline)
        throw new Error(`The browser ends at once. Start ${options.program} by hand to see why.`)
      await wait(PREDECESSOR_POLL_MS)
    }
  }

  get processId(): number {
    return this.child.pid!
  }

  /** The browser saves what its pages have stored, and ends. One that hangs is killed. */
  async close(): Promise<void> {
    void this.devTools.browser.send('Browser.close').catch(() => {})
    const killing = setTimeout(() => this.child.kill('SIGKILL'), MAX_CLOSING_MS)
    await this.ended
    clearTimeout(killing)
  }
}

function argumentsFor(profile: string, { gpu, proxy, headless, resolverRule }: ProcessOptions): string[] {
  return [
    `--user-data-dir=${profile}`,
    '--remote-debugging-pipe',
    `--host-resolver-rules=${resolverRule}`,
    '--no-startup-window',
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--disable-sync',
    '--disable-extensions',
    '--disable-component-update',
    '--disable-background-networking',
    '--disable-breakpad',
    // Without it, some desktops ask for the password of the system's key ring.
    '--password-store=basic',
    '--enable-features=DesktopPWAsWindowControlsOverlayWithNoToggle',
    `--disable-features=${UNWANTED_FEATURES.join()}`,
    ...(gpu ? [] : ['--disable-gpu']),
    ...(proxy === 'direct' ? ['--no-proxy-server'] : []),
    ...(headless ? ['--headless=new'] : []),
    // The browser refuses to build its sandbox for root.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ]
}

function environmentFor(options: ProcessOptions): NodeJS.ProcessEnv {
  const { folder, lang } = options
  return {
    ...process.env,
    PATH: [toolsFolder(options), process.env['PATH']].join(delimiter),
    // On Linux the browser takes the language of its own texts from here.
    ...(lang && { LANGUAGE: lang }),
    // A new window has the colour of the desktop's theme until its page is drawn, and white would flash.
    GTK_THEME: 'Adwaita:dark',
    // The browser enters each installed page in the start menu. That entry works only while this program runs.
    XDG_DATA_HOME: join(folder, 'share'),
  }
}

function toolsFolder({ folder }: ProcessOptions): string {
  return join(folder, 'tools')
}

/**
 * The browser enters an app that it installs in the start menu, with these programs of the system. They take several
 * seconds, during which no window opens, and the entry would work only while this program runs. So others of their names,
 * which do nothing, are found first.
 */
function writeMenuTools(folder: string) {
  mkdirSync(folder, { recursive: true })
  for (const name of ['xdg-desktop-menu', 'xdg-icon-resource']) {
    writeFileSync(join(folder, name), '#!/bin/sh\n', { mode: 0o755 })
  }
}

function writePreferences(folder: string) {
  const file = join(folder, 'Preferences')
  if (existsSync(file)) return
  mkdirSync(folder, { recursive: true })
  writeFileSync(file, JSON.stringify(PREFERENCES))
}
