import { Copy, Maximize2, Minimize2, Minus, Square, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { guardedClose } from '#features/account/exit/guardedExit.ts'
import { CLOSE_REQUEST_EVENT, type CloseRequest } from '#packages/core/desktop/closeRequest.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'

type WindowOperation = 'minimizeWindow' | 'maximizeWindow' | 'closeWindow'
type Look = readonly [icon: Glyph, tooltipKey: string, labelKey: string]

const LOOKS = {
  minimize: [Minus, 'chrome.minimize', 'chrome.minimizeWindow'],
  maximize: [Square, 'chrome.maximize', 'chrome.maximizeWindow'],
  restore: [Copy, 'chrome.restore', 'chrome.restoreWindow'],
  enterFullscreen: [Maximize2, 'chrome.enterFullscreen', 'chrome.enterFullscreen'],
  exitFullscreen: [Minimize2, 'chrome.exitFullscreen', 'chrome.exitFullscreen'],
  close: [X, 'common.close', 'chrome.closeWindow'],
} satisfies Record<string, Look>

const log = createLogger('TitleBar')

/** On a Mac the host turns maximizing into full screen, and reports that as maximized. */
export function WindowControls({ isMac }: { isMac: boolean }) {
  const { t } = useI18n()
  const isMaximized = useIsMaximized()
  useEffect(() => listen(window, CLOSE_REQUEST_EVENT, answerCloseRequest), [])
  const [enlarge, shrink] = isMac ? [LOOKS.enterFullscreen, LOOKS.exitFullscreen] : [LOOKS.maximize, LOOKS.restore]
  const close = <WindowButton look={LOOKS.close} onClick={closeWindow} />
  return (
    <div role="group" className="window-controls" aria-label={t('chrome.windowControls')}>
      {isMac && close}
      <WindowButton look={LOOKS.minimize} onClick={() => callWindow('minimizeWindow')} />
      <WindowButton look={isMaximized ? shrink : enlarge} onClick={() => callWindow('maximizeWindow')} />
      {!isMac && close}
    </div>
  )
}

/** It never rejects: a failure is logged, and the button then does nothing. */
export async function callWindow(name: WindowOperation): Promise<void> {
  const operation = getDesktopBridge()[name]
  if (!operation) return log.error(`The bridge has no ${name}.`)
  try {
    await operation()
  } catch (error) {
    log.warn(`${name} failed.`, error)
  }
}

let closing: Promise<boolean> | undefined

/** Resolves with false when the window stays. Whoever asks again while the user still decides gets the same answer. */
function closeWindow(): Promise<boolean> {
  const close = () => callWindow('closeWindow')
  // A page that goes on in the tray loses nothing.
  closing ??= isHiddenByClosing()
    .then((isHidden) => (isHidden ? close().then(() => true) : guardedClose(close)))
    .catch((error) => {
      log.warn('The window could not be closed.', error)
      return false
    })
    .finally(() => (closing = undefined))
  return closing
}

/** The system's button and the program's end pass the title bar by, and lead to the same question. */
function answerCloseRequest(event: CustomEvent<CloseRequest>): void {
  event.preventDefault()
  void isHiddenByClosing().then(async (isHidden) => {
    if (!isHidden && unsavedContentRegistry.hasAny()) event.detail.show()
    if (!(await closeWindow())) event.detail.refuse()
  })
}

async function isHiddenByClosing(): Promise<boolean> {
  return (await getDesktopBridge().closeHidesWindow?.()) === true
}

function WindowButton({
  look: [icon, tooltipKey, labelKey],
  onClick,
}: {
  look: Look
  onClick: () => Promise<unknown>
}) {
  const { t } = useI18n()
  return (
    <Tooltip content={t(tooltipKey)} placement="bottom">
      <IconButton icon={<Icon icon={icon} />} aria-label={t(labelKey)} onClick={() => void onClick()} />
    </Tooltip>
  )
}

function useIsMaximized(): boolean {
  const [isMaximized, setMaximized] = useState(false)
  useEffect(() => {
    const bridge = getDesktopBridge()
    // A change that is reported while the first answer is under way is newer than that answer.
    let hasChanged = false
    try {
      bridge.isMaximized?.().then(
        (answer: unknown) => !hasChanged && setMaximized(answer === true),
        (error) => log.warn('The window did not tell its state.', error),
      )
      return bridge.onMaximizeChange?.((isNowMaximized) => {
        hasChanged = true
        setMaximized(isNowMaximized)
      })
    } catch (error) {
      log.warn('The window cannot be watched.', error)
      return undefined
    }
  }, [])
  return isMaximized
}
