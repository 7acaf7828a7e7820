/*
 * Opens the popup for a sign-in, judges the addresses that its page wants to load, and ends with a
 * token or a closed window. The open or opening window is kept as a promise, which later calls
 * share. A token comes out in two ways, through a link of the program's own scheme or through the
 * exchange that starts at WeChat's callback, and both end in the same function, which passes it on
 * and closes the window. The guard has to exist before the window, and its handlers have to be set
 * before the start address loads.
 */
import type { DesktopEditionConfig } from '#packages/core/desktop/desktopEdition.ts'
import { OPERATIONS_API_ROOT, OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { MainLocale } from '#src/main/language/MainLocale.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { Shell, ShellWindow, WebWindow } from '#src/main/shell/Shell.ts'
import {
  buildWechatPopupUserAgent,
  isAllowedWechatPopupUrl,
  parseWechatCallbackNavigation,
  resolveWechatPopupNavigation,
  type PopupEnvironment,
} from './popupRules.ts'
import { runMainSideWechatExchange } from './runMainSideWechatExchange.ts'
import { trace, tracedUrl } from './trace.ts'

const POPUP_WIDTH = 440
const POPUP_HEIGHT = 640
const AUTO_CLOSE_MS = 300_000
const MAX_DESKTOP_ROUTE_REENTRIES = 2
const WECHAT_POPUP_PARTITION = 'ks-wechat-login'
const LOGGED_URL_LENGTH = 128
const TRACED_AGENT_LENGTH = 80

const log = createMainLogger('WechatLoginPopup')

interface Surroundings {
  shell: Shell
  locale: MainLocale
  edition: DesktopEditionConfig
}

interface OpenOptions {
  startUrl: string
  /**
   * Asked while the popup is being placed, so the popup doesn't follow the parent when that moves
   * later.
   */
  getParentWindow: () => ShellWindow | undefined
  onHandoff: (token: string) => void
}

/**
 * A small window of the web, in which the user signs in with WeChat. It has cookies of its own and no bridge, and leaves
 * the site for WeChat alone. There is one at a time.
 */
export class WechatLoginWindow {
  /** Kept from the moment it is asked for, so that a double click opens no second window. */
  private window: Promise<WebWindow> | undefined

  constructor(private readonly surroundings: Surroundings) {}

  /** Resolves to whether a window shows. An open one comes to the front with the page that it has. */
  async openWechatLoginPopup(options: OpenOptions): Promise<boolean> {
    const { startUrl } = options
    const { shell, edition } = this.surroundings
    const environment = { packaged: shell.packaged, edition }
    // Checked even when a window is already open, so a refused address doesn't bring that window
    // to the front.
    if (!isAllowedWechatPopupUrl(startUrl, environment)) {
      log.warn(`[Popup] Blocked popup start url: ${startUrl.slice(0, LOGGED_URL_LENGTH)}`)
      return false
    }
    if (this.window) {
      // The window may still be opening. A second call then waits for the same promise, and also
      // fails if the opening fails. Its own startUrl is not loaded.
      const window = await this.window
      window.focus()
      return true
    }
    const opening = this.open(options, environment)
    // Nothing is awaited between the check above and this line, so two calls in a row can't both
    // find the field empty.
    this.window = opening
    const forget = () => {
      // The window may close after closeWechatLoginPopup has emptied the field and a newer one has
      // taken its place. The comparison keeps the newer one.
      if (this.window === opening) this.window = undefined
    }
    try {
      const window = await opening
      window.on('closed', forget)
    } catch (error) {
      // Without this the failed promise would stay in the field, and each later call would fail
      // with it.
      forget()
      throw error
    }
    return true
  }

  /**
   * A window that is still opening is closed as soon as it is there. The field is emptied at once,
   * so the next call opens a new window and doesn't focus the closing one.
   */
  closeWechatLoginPopup(): void {
    void this.window?.then((window) => window.close())
    this.window = undefined
  }

  private async open(
    { startUrl, getParentWindow, onHandoff }: OpenOptions,
    environment: PopupEnvironment,
  ): Promise<WebWindow> {
    const { shell, edition } = this.surroundings
    trace(`open start=${tracedUrl(startUrl)}`)
    const guard = new NavigationGuard(environment, startUrl)
    const window = await shell.openWebWindow({
      partition: WECHAT_POPUP_PARTITION,
      title: this.surroundings.locale.mt('wechat.popupTitle'),
      bounds: { width: POPUP_WIDTH, height: POPUP_HEIGHT, ...placeOver(getParentWindow()) },
      userAgent(own) {
        const userAgent = buildWechatPopupUserAgent(own)
        // Feeds the trace alone: the agent is used whatever the check says.
        const isStripped = !/electron|kestrune/i.test(userAgent)
        trace(`ua stripped=${isStripped ? 'ok' : 'FAILED'} "${userAgent.slice(0, TRACED_AGENT_LENGTH)}"`)
        return userAgent
      },
      mayLoad: (url, isRedirect) => guard.decide(url, isRedirect),
    })
    // Five minutes from the opening, whatever the user does meanwhile. Because of unref the timer
    // doesn't keep the process running.
    const autoClose = setTimeout(() => {
      trace('auto-close timeout')
      window.close()
    }, AUTO_CLOSE_MS).unref()
    window.on('closed', () => {
      trace('popup closed')
      clearTimeout(autoClose)
    })
    // The start address may lie on a local host when the program isn't packaged, so its host
    // counts beside the site's domain.
    const siteHosts = [edition.siteDomain, new URL(startUrl).hostname]
    window.on('request-ended', (url, outcome) => {
      const { hostname, pathname } = new URL(url)
      if (!siteHosts.includes(hostname) || !isSignInPath(pathname)) return
      // The outcome is a status number when an answer came, and otherwise the text of the error.
      trace(`api ${typeof outcome === 'number' ? outcome : `ERROR ${outcome}`} ${tracedUrl(url)}`)
    })
    window.on('blocked-window', (url) => {
      trace(`window blocked ${tracedUrl(url)}`)
      log.warn(`[Popup] Blocked window: ${url.slice(0, LOGGED_URL_LENGTH)}`)
    })

    const handOff = (token: string) => {
      // The window closes even if onHandoff throws. The error still reaches the caller.
      try {
        onHandoff(token)
        trace('handoff dispatched to main window')
      } finally {
        window.close()
      }
    }
    // Set before the first load, because without handlers the guard would refuse a callback or a
    // handoff and tell nobody.
    guard.on = {
      handoff: handOff,
      tooManyReturns: () => window.load(this.buildWechatBindHintPageUrl()),
      callback: (callback, url) =>
        void runMainSideWechatExchange({
          edition,
          partition: window,
          callback,
          onHandoff: handOff,
          // Loads the very address that the guard has refused. It relies on load not asking
          // mayLoad, or decide would start the exchange again.
          fallbackToPage: () => window.load(url),
        }),
    }
    window.load(startUrl)
    return window
  }

  /** Shown when the site keeps sending the window back to its start. */
  buildWechatBindHintHtml(): string {
    const { locale } = this.surroundings
    const brand = `<b>${locale.mainBrand()}</b>`
    return `<!doctype html><html lang="${locale.mt('wechat.hintHtmlLang')}"><meta charset="utf-8">
<title>${locale.mt('wechat.hintTitle')}</title>
<body style="margin:0;min-height:100vh;display:grid;place-items:center;background:#0f0f0f;color:#ddd;font:15px/1.7 system-ui">
<div style="max-width:320px;text-align:center"><p>${locale.mt('wechat.hintHeading', { brand })}</p>
<p>${locale.mt('wechat.hintBody')}</p></div>`
  }

  buildWechatBindHintPageUrl(): string {
    // The encoding is needed for the page's colours too: a bare # would start the fragment and cut
    // the page off there.
    return `data:text/html;charset=utf-8,${encodeURIComponent(this.buildWechatBindHintHtml())}`
  }
}

interface GuardEvents {
  handoff: (token: string) => void
  /**
   * The handler gets the whole address beside its parts, because the site's page needs it if the
   * exchange fails.
   */
  callback: (callback: NonNullable<ReturnType<typeof parseWechatCallbackNavigation>>, url: string) => void
  tooManyReturns: () => void
}

/** Decides each step of the window's page. */
class NavigationGuard {
  on?: GuardEvents
  /**
   * Counted over the life of one window and never set back, as each window has a guard of its own.
   */
  private returns = 0

  constructor(
    private readonly environment: PopupEnvironment,
    private readonly startUrl: string,
  ) {}

  /** Returns whether the address may load. WeChat's answer doesn't: the host takes it before the site's page does. */
  decide(url: string, isRedirect: boolean): boolean {
    const decision = resolveWechatPopupNavigation(url, this.environment)
    trace(`nav ${decision.action}${decision.action === 'handoff' ? ' +token' : ''} ${tracedUrl(url)}`)
    if (decision.action === 'handoff') {
      this.on?.handoff(decision.token)
      return false
    }
    if (decision.action === 'block') {
      log.warn(`[Popup] Blocked ${isRedirect ? 'redirect' : 'navigation'}: ${url.slice(0, LOGGED_URL_LENGTH)}`)
      return false
    }
    // An address on the callback path that lacks a code or a state yields undefined here and loads
    // like any other page.
    const callback = parseWechatCallbackNavigation(url, this.environment)
    if (callback) {
      trace(`callback intercepted code=${callback.code.slice(0, 10)}… state=${callback.state.slice(0, 10)}…`)
      this.on?.callback(callback, url)
      return false
    }
    // Query and fragment are left out of the comparison, so the start page with another query is a
    // return too. Redirects don't count.
    const isReturn = !isRedirect && tracedUrl(url) === tracedUrl(this.startUrl)
    // With a cap of 2 the first two returns load, and the third makes the count 3 and shows the
    // hint. Other addresses leave the count alone.
    if (isReturn && ++this.returns > MAX_DESKTOP_ROUTE_REENTRIES) {
      trace('desktop route re-entry cap reached, showing bind hint')
      log.warn('[Popup] Desktop route re-entry cap reached, showing bind hint')
      this.on?.tooManyReturns()
      return false
    }
    return true
  }
}

function isSignInPath(path: string): boolean {
  return path.startsWith(`${OPERATIONS_API_ROOT}/oauth/`) || path === OPERATIONS_ROUTES.ssoHandoff
}

function placeOver(parent: ShellWindow | undefined): { x?: number; y?: number } {
  if (!parent) return {}
  const { x, y, width, height } = parent.bounds
  // A parent at x 100 with a width of 1100 gives 100 + (1100 - 440) / 2 = 430. One at 0 that is
  // 400 wide would give -20, which becomes 0.
  const centre = (start: number, outer: number, inner: number) => Math.max(0, Math.round(start + (outer - inner) / 2))
  return { x: centre(x, width, POPUP_WIDTH), y: centre(y, height, POPUP_HEIGHT) }
}
