import type { Bitmap } from '#src/main/shell/Shell.ts'
import { writePng } from '#src/main/shell/system/writePng.ts'
import type { DevToolsSession } from './DevTools.ts'
import type { PageAnswer } from './PageFiles.ts'

/**
 * The program's page has this address in the browser. Names below "localhost" count as secure, and requests to them never
 * leave the machine.
 */
export const APP_ORIGIN = 'http://kestrune.localhost'

/** Below this path lies what the browser reads when it installs the program as an app. */
export const INSTALL_PATH = '/install/'

/** The colour of an empty window, and of the browser's part of the title bar until the page names its own. */
const FIRST_COLOR = '#0f0f0f'
const ICON_EDGE = 256
const MANIFEST_ID = `${APP_ORIGIN}/`
const INSTALL_URL = APP_ORIGIN + INSTALL_PATH

export interface AppIdentity {
  name: string
  icon: (edge: number) => Bitmap
}

/**
 * Opens a window of the program without the browser's own bars. Only an installed app has such windows, so a new profile
 * installs it first.
 */
export async function launchApp(browser: DevToolsSession, url: string): Promise<void> {
  const launch = () => browser.send('PWA.launch', { manifestId: MANIFEST_ID, url })
  try {
    await launch()
  } catch {
    await browser.send('PWA.install', { manifestId: MANIFEST_ID, installUrlOrBundleUrl: INSTALL_URL })
    // Otherwise it opens as a tab among others.
    await browser.send('PWA.changeAppUserSettings', { manifestId: MANIFEST_ID, displayMode: 'standalone' })
    await launch()
  }
}

export function readInstallFile(path: string, { name, icon }: AppIdentity): PageAnswer {
  switch (path.slice(INSTALL_PATH.length)) {
    case '':
      return answer('text/html', `<link rel="manifest" href="${INSTALL_PATH}manifest.json">`)
    case 'manifest.json':
      return answer('application/manifest+json', JSON.stringify(describe(name)))
    default:
      return answer('image/png', writePng(icon(ICON_EDGE)))
  }
}

function describe(name: string) {
  return {
    name,
    short_name: name,
    id: '/',
    start_url: '/',
    scope: '/',
    display: 'standalone',
    display_override: ['window-controls-overlay'],
    background_color: FIRST_COLOR,
    theme_color: FIRST_COLOR,
    icons: [{ src: `${INSTALL_PATH}icon.png`, sizes: `${ICON_EDGE}x${ICON_EDGE}`, type: 'image/png' }],
  }
}

function answer(type: string, body: string | Buffer): PageAnswer {
  return { status: 200, headers: { 'Content-Type': type }, body: Buffer.from(body) }
}
