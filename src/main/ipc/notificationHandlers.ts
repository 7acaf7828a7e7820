import { realpathSync } from 'node:fs'
import { isAbsolute, relative, resolve } from 'node:path'
import { IPC_CHANNELS } from '#packages/core/desktop/channels.ts'
import { isText, recordOf } from '#packages/core/records/guards.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { Notice, Shell } from '#src/main/shell/Shell.ts'
import type { TrayManager } from '#src/main/TrayManager.ts'
import type { MainWindow } from '#src/main/window/MainWindow.ts'
import type { IpcGate } from './IpcGate.ts'

/** How long the window's entry in the system's list of windows asks for attention. */
const TRAY_FLASH_DURATION_MS = 3000

const log = createMainLogger('Notification')

const isContent = recordOf({ title: isText, body: isText })

interface Surroundings {
  shell: Shell
  gate: IpcGate
  tray: Pick<TrayManager, 'setToolTip' | 'flash'>
  mainWindow: Pick<MainWindow, 'getMainWindow' | 'bringForward'>
}

/** The system's notifications, and the tray's icon, on behalf of the pages. */
export function registerNotificationHandlers({ shell, gate, tray, mainWindow }: Surroundings): void {
  const flashTimer = new Timer()
  const refuse = () => false

  function show(tag: string, notice: Notice): boolean {
    try {
      return shell.notify({ ...notice, onClick: () => mainWindow.bringForward() })
    } catch (error) {
      log.error(`[${tag}] Failed:`, error)
      return false
    }
  }

  gate.handle(IPC_CHANNELS.SHOW_NOTIFICATION, refuse, (_from, content) =>
    isContent(content) ? show('Notification', { title: content.title, body: content.body }) : false,
  )

  gate.handle(IPC_CHANNELS.ALERT_SHOW_NOTIFICATION, refuse, (_from, content) => {
    if (!isContent(content)) return false
    const { title, body, icon, persistent } = content as typeof content & Record<'icon' | 'persistent', unknown>
    const iconPath = findOwnIcon(icon, shell.rendererFolder)
    return show('AlertNotification', { title, body, isPersistent: Boolean(persistent), ...(iconPath && { iconPath }) })
  })

  gate.onMessage(IPC_CHANNELS.TRAY_SET_TOOLTIP, (_from, text) => {
    if (typeof text === 'string') tray.setToolTip(text)
  })

  gate.onMessage(IPC_CHANNELS.TRAY_FLASH, () => {
    tray.flash()
    const window = mainWindow.getMainWindow()
    if (!window || window.isFocused) return
    window.flash(true)
    flashTimer.start(TRAY_FLASH_DURATION_MS, () => {
      if (!window.isDestroyed) window.flash(false)
    })
  })
}

/** A page may show the program's own pictures only. Any other path would tell whether a file exists. */
function findOwnIcon(icon: unknown, folder: string): string | undefined {
  if (typeof icon !== 'string' || icon.trim() === '') return undefined
  try {
    // Links are followed first, since one inside the folder may lead out of it.
    const path = realpathSync(resolve(folder, icon))
    const inside = relative(realpathSync(folder), path)
    if (inside !== '' && !inside.startsWith('..') && !isAbsolute(inside)) return path
    log.warn('[AlertNotification] Blocked icon path outside app resources')
  } catch {
    log.warn('[AlertNotification] Invalid icon path')
  }
  return undefined
}
