import { IPC_CHANNELS, type IpcChannel } from '#packages/core/desktop/channels.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { Sender, Shell, ShellWindow } from '#src/main/shell/Shell.ts'
import type { MainWindow } from '#src/main/window/MainWindow.ts'
import type { IpcGate } from './IpcGate.ts'

const log = createMainLogger('WindowControl')

interface Surroundings {
  shell: Shell
  gate: IpcGate
  mainWindow: Pick<MainWindow, 'getMainWindow' | 'hidesOnClose'>
  platform?: string
}

/** The three buttons of a title bar, for the page that draws them itself. */
export function registerWindowControlHandlers({
  shell,
  gate,
  mainWindow,
  platform = process.platform,
}: Surroundings): void {
  const enlarged = platform === 'darwin' ? 'fullscreen' : 'maximized'

  function resolveControlledWindow({ pageId }: Sender, action: string): ShellWindow | undefined {
    const window = shell.windowOfPage(pageId)
    if (window && !window.isDestroyed) return window
    log.warn(`[IPC] ${action} → no valid window found`)
    return undefined
  }

  /** The page asks by a request, and sends the same message one-way when the request fails. */
  function registerControl(channel: IpcChannel, control: (window: ShellWindow) => void): void {
    const run = (from: Sender) => {
      const window = resolveControlledWindow(from, channel)
      if (!window) return false
      control(window)
      log.info(`[IPC] ${channel} → window ${window.id} is ${window.state}`)
      return true
    }
    gate.handle(channel, () => false, run)
    gate.onMessage(channel, run)
  }

  registerControl(IPC_CHANNELS.WINDOW_MINIMIZE, (window) => window.setState('minimized'))
  registerControl(IPC_CHANNELS.WINDOW_MAXIMIZE, (window) => toggleEnlarged(window, enlarged))
  registerControl(IPC_CHANNELS.WINDOW_CLOSE, (window) => window.close())
  gate.handle(
    IPC_CHANNELS.WINDOW_CLOSE_HIDES,
    () => false,
    ({ pageId }) => mainWindow.getMainWindow()?.pageId === pageId && mainWindow.hidesOnClose,
  )
  gate.handle(
    IPC_CHANNELS.WINDOW_IS_MAXIMIZED,
    () => false,
    (from) => resolveControlledWindow(from, IPC_CHANNELS.WINDOW_IS_MAXIMIZED)?.state === enlarged,
  )
}

/** On a Mac a maximised window is restored on its way to full screen, or it would come back maximised. */
function toggleEnlarged(window: ShellWindow, enlarged: 'fullscreen' | 'maximized'): void {
  if (window.state === enlarged) return window.setState('normal')
  if (window.state === 'maximized') window.setState('normal')
  window.setState(enlarged)
}
