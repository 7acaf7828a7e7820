/*
 * Turns the update state in the bridge's store into what a screen shows and what a press does. The
 * hook subscribes its component to that store and hands out the state with a running version and
 * an action. The functions beneath it map a state to a text, a class or a flag and keep nothing
 * themselves, so callers pass them the state of the same render.
 */
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { Translate } from '#app/i18n/i18n.ts'
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { env } from '#services/config/env.ts'
import { navigateTo } from '#services/links/openLinks.ts'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'
import { hostUpdaterBridge, type UpdateState } from './HostUpdaterBridge.ts'

const TEXTS = 'platformUi.hooks.updater'
const DOWNLOAD_PAGE = '/download/'

/** The running version, how its update stands, and what a press on either of the buttons does. */
export function useDesktopUpdateCheck(): { version: string; state: UpdateState; onAction: () => void } {
  // The built-in version stands here until the desktop program answers, and stays if there is no
  // such call.
  const [version, setVersion] = useState(env.APP_VERSION)
  const state = useStore(hostUpdaterBridge.store)
  // Runs once per mount. Since startUpdates calls start too, that method has to bear repeated
  // calls.
  useEffect(() => {
    hostUpdaterBridge.start()
    // Without getAppVersion the optional call ends the whole chain, then included. A blank answer
    // falls back to the built-in version.
    void getDesktopBridge()
      .getAppVersion?.()
      .then((answer) => setVersion(trimmedText(answer) || env.APP_VERSION))
  }, [])
  return { version, state, onAction: () => act(state) }
}

/**
 * A check is asked for in the states checking and downloading too; VersionCheck keeps such presses
 * away by disabling its button through isUpdateUnderWay.
 */
function act({ status }: UpdateState): void {
  if (status === 'manual') void navigateTo(DOWNLOAD_PAGE)
  else if (status !== 'downloaded') void hostUpdaterBridge.check()
  // The program would close over the work. Its own exit asks about that.
  else if (!unsavedContentRegistry.hasAny()) void getDesktopBridge().installUpdate?.()
}

export function isUpdateUnderWay({ status }: UpdateState): boolean {
  return status === 'checking' || status === 'downloading'
}

/**
 * There is no default case, so a status added to UpdateState fails the type check here until it
 * gets a text.
 */
export function updateButtonLabel(state: UpdateState, t: Translate): string {
  switch (state.status) {
    case 'idle':
      return t(`${TEXTS}.checkUpdate`)
    case 'checking':
      return t(`${TEXTS}.checking`)
    case 'latest':
      return t(`${TEXTS}.latest`)
    case 'manual':
      return t(`${TEXTS}.goDownload`)
    case 'downloading':
      return t(`${TEXTS}.downloading`, { percent: Math.round(state.percent) })
    case 'downloaded':
      return t(`${TEXTS}.restartToUpdate`)
    case 'error':
      return t(`${TEXTS}.checkFailed`)
  }
}

/** Empty while there is nothing to point out. */
export function updateButtonClassName({ status }: UpdateState): string {
  switch (status) {
    case 'latest':
      return 'settings-modal__version-check--latest'
    case 'manual':
    case 'downloaded':
      return 'settings-modal__version-check--available'
    case 'error':
      return 'settings-modal__version-check--error'
    default:
      return ''
  }
}

/** The text beside the product's name. */
export function updateVersionHint(state: UpdateState, version: string, t: Translate): string {
  // An empty version stays empty instead of becoming a bare "v"; 1.2.3 becomes v1.2.3.
  const ver = version && `v${version}`
  switch (state.status) {
    case 'idle':
      return ver
    case 'checking':
      return t(`${TEXTS}.hintChecking`, { ver })
    case 'latest':
      return t(`${TEXTS}.hintLatest`, { ver })
    case 'manual':
      return state.version ? t(`${TEXTS}.newVersion`, { version: state.version }) : t(`${TEXTS}.hintHasNew`)
    case 'downloading': {
      // Renamed because the parameter version is the running one, while this is the one being
      // fetched. A percent of 41.6 shows as 42.
      const { version: next, percent: exact } = state
      const percent = Math.round(exact)
      return next
        ? t(`${TEXTS}.hintDownloadingWithVer`, { version: next, percent })
        : t(`${TEXTS}.hintDownloading`, { percent })
    }
    case 'downloaded':
      return t(`${TEXTS}.hintRestart`)
    case 'error':
      return t(`${TEXTS}.hintCheckFailed`, { ver })
  }
}

/** What a press does, or why it does nothing. */
export function updateButtonTitle(state: UpdateState, version: string, t: Translate): string {
  const prefix = version && t(`${TEXTS}.titleCurrentVersionPrefix`, { version })
  switch (state.status) {
    case 'idle':
      return t(`${TEXTS}.titleClickCheck`)
    case 'checking':
      return t(`${TEXTS}.titleChecking`, { prefix })
    case 'latest':
      return t(`${TEXTS}.titleLatest`)
    case 'manual':
      return t(`${TEXTS}.titleManual`)
    case 'downloading':
      return t(`${TEXTS}.titleDownloading`)
    case 'downloaded':
      return t(`${TEXTS}.titleDownloaded`)
    case 'error':
      return t(`${TEXTS}.titleError`, { prefix, message: state.message ?? t(`${TEXTS}.checkUpdateFailed`) })
  }
}
