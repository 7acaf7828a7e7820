/*
 * Carries view announcements between the main window and the chart windows, and sets window
 * titles. An announcement with data is checked against the field table of its channel before it is
 * sent on, and the sender is left out by its page id. One shared variable names the window whose
 * crosshair was last announced, so that its closing can clear the crosshair elsewhere. Drawings
 * are checked in the same way but stop short of the broadcast.
 */
import { IPC_CHANNELS, type IpcChannel } from '#packages/core/desktop/channels.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { itemsOf, choiceOf, optionalOf, recordOf, type Guard } from '#packages/core/records/guards.ts'
import { THEME_IDS } from '#packages/core/theme/ThemeConfig.ts'
import { withoutControlCharacters } from '#packages/core/records/trimmedText.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { Shell, ShellWindow } from '#src/main/shell/Shell.ts'
import type { IpcGate } from './IpcGate.ts'

const MAX_WINDOW_TITLE_LENGTH = 120
const MAX_DRAWING_SYMBOL_KEY_LENGTH = 128
const MAX_DRAWING_ITEMS = 2000

const log = createMainLogger('Window')

interface Surroundings {
  shell: Shell
  gate: IpcGate
  getMainWindow: () => ShellWindow | undefined
  getChartWindows: () => readonly ShellWindow[]
}

const DRAWING_FIELDS = {
  symbolKey: (value: unknown): value is string =>
    typeof value === 'string' && value.trim() !== '' && value.length <= MAX_DRAWING_SYMBOL_KEY_LENGTH,
  sourceChartIndex: isFiniteNumber,
  drawings: itemsOf((_item: unknown): _item is unknown => true, { maxItems: MAX_DRAWING_ITEMS }),
  emittedAt: optionalOf(isFiniteNumber),
}

/** What each announcement must hold. It may hold nothing else. */
const SYNC_PAYLOADS: Partial<Record<IpcChannel, Record<string, Guard<unknown>>>> = {
  [IPC_CHANNELS.WINDOW_SYNC_VIEWPORT]: {
    startTime: isFiniteNumber,
    endTime: isFiniteNumber,
    endDate: optionalOf(isFiniteNumber),
    candleWidth: (value: unknown): value is number => isFiniteNumber(value) && value > 0,
  },
  [IPC_CHANNELS.WINDOW_SYNC_CROSSHAIR]: { time: isFiniteNumber, date: optionalOf(isFiniteNumber) },
  [IPC_CHANNELS.WINDOW_SYNC_THEME]: { theme: choiceOf({ enum: THEME_IDS }) },
  [IPC_CHANNELS.WINDOW_SYNC_DRAWING_SNAPSHOT]: { ...DRAWING_FIELDS, snapshotVersion: optionalOf(isFiniteNumber) },
  [IPC_CHANNELS.WINDOW_SYNC_DRAWING_PREVIEW]: { ...DRAWING_FIELDS, baseSnapshotVersion: optionalOf(isFiniteNumber) },
}

/** Drawings reach other windows by another way: the main window stores them first. */
const KEPT_BACK: ReadonlySet<IpcChannel> = new Set([
  IPC_CHANNELS.WINDOW_SYNC_DRAWING_SNAPSHOT,
  IPC_CHANNELS.WINDOW_SYNC_DRAWING_PREVIEW,
])

/**
 * Passes on what a window announces about its view to all other windows. Each page decides whether its charts follow the
 * range and the crosshair of others.
 */
export function registerWindowHandlers({ shell, gate, getMainWindow, getChartWindows }: Surroundings): void {
  function broadcastToWindows(channel: IpcChannel, senderPageId: number, payload: unknown): void {
    // Stands behind the payload check, so a malformed drawing is still logged although no drawing
    // is passed on from here.
    if (KEPT_BACK.has(channel)) return
    // Built anew for each message, so that windows opened or closed in the meantime are taken into
    // account.
    for (const window of [getMainWindow(), ...getChartWindows()]) {
      if (window && !window.isDestroyed && window.pageId !== senderPageId) window.send(channel, payload)
    }
  }

  /** The window whose crosshair the others show. One that closes can't take it back itself. */
  let crosshairLeader: ShellWindow | undefined

  function followCrosshairOf(leader: ShellWindow | undefined): void {
    // Repeated crosshair messages from one window leave its single listener in place.
    if (leader === crosshairLeader) return
    // The former leader must lose its listener. Otherwise its closing would later clear the
    // crosshair of the window that has taken over.
    crosshairLeader?.off('closed', clearCrosshair)
    leader?.on('closed', clearCrosshair)
    crosshairLeader = leader
  }

  function clearCrosshair(): void {
    // Sent before the leader is forgotten, because its page id is what leaves it out of the
    // broadcast.
    if (crosshairLeader) broadcastToWindows(IPC_CHANNELS.WINDOW_SYNC_CROSSHAIR_CLEAR, crosshairLeader.pageId, null)
    followCrosshairOf(undefined)
  }

  for (const [name, fields] of Object.entries(SYNC_PAYLOADS)) {
    const channel = name as IpcChannel
    const hasFields = recordOf(fields)
    gate.onMessage(channel, ({ pageId }, payload) => {
      // The guard checks the known fields, and the second test refuses extra ones: `{ time: 1, x:
      // 2 }` is dropped on the crosshair channel because of `x`. Looking at own fields only keeps
      // an inherited name such as `toString` from counting as known.
      const isValid = hasFields(payload) && Object.keys(payload).every((field) => Object.hasOwn(fields, field))
      if (!isValid) return log.warn(`[IPC] ${channel} rejected: invalid sync payload`)
      broadcastToWindows(channel, pageId, payload)
      // Reached only by valid messages, so a rejected one does not change the leader.
      if (channel === IPC_CHANNELS.WINDOW_SYNC_CROSSHAIR) followCrosshairOf(shell.windowOfPage(pageId))
    })
  }
  // The leader stays registered here, so its closing later sends the clear once more.
  gate.onMessage(IPC_CHANNELS.WINDOW_SYNC_CROSSHAIR_CLEAR, ({ pageId }) =>
    broadcastToWindows(IPC_CHANNELS.WINDOW_SYNC_CROSSHAIR_CLEAR, pageId, null),
  )

  gate.onMessage(IPC_CHANNELS.WINDOW_UPDATE_TITLE, ({ pageId }, title) => {
    const cleaned = sanitizeWindowTitle(title)
    // An empty result leaves the window's present title alone.
    if (cleaned) shell.windowOfPage(pageId)?.setTitle(cleaned)
  })
}

/** Returns the empty text for a title that is not to be shown. */
function sanitizeWindowTitle(title: unknown): string {
  // Measured before cleaning, so a title of 121 characters is refused even if control characters
  // or outer spaces would have been cut from it.
  if (typeof title !== 'string' || title.length > MAX_WINDOW_TITLE_LENGTH) return ''
  return withoutControlCharacters(title).trim()
}
