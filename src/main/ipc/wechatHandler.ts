/*
 * Takes a start address from a page, checks its type and length, and hands it to the login popup
 * with a way to find the parent window and a receiver for the handoff token. The page gets the
 * popup's own result, or false for a refused address or a failure.
 */
import { IPC_CHANNELS } from '#packages/core/desktop/channels.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { DeepLinks } from '#src/main/wechat/DeepLinks.ts'
import type { WechatLoginWindow } from '#src/main/wechat/WechatLoginWindow.ts'
import type { MainWindow } from '#src/main/window/MainWindow.ts'
import type { IpcGate } from './IpcGate.ts'

const MAX_URL_LENGTH = 2048

const log = createMainLogger('App')

interface Surroundings {
  gate: IpcGate
  wechatLogin: WechatLoginWindow
  mainWindow: MainWindow
  deepLinks: DeepLinks
}

/** Opens the window in which the user signs in with WeChat. */
export function registerWechatHandler({ gate, wechatLogin, mainWindow, deepLinks }: Surroundings): void {
  gate.handle(
    IPC_CHANNELS.WECHAT_LOGIN_POPUP_OPEN,
    () => false,
    async (_from, startUrl) => {
      if (typeof startUrl !== 'string' || startUrl.length > MAX_URL_LENGTH) return false
      try {
        // The `await` is needed: a rejected promise that was returned bare would miss the `catch`
        // below.
        return await wechatLogin.openWechatLoginPopup({
          startUrl,
          getParentWindow: () => mainWindow.getMainWindow(),
          onHandoff: deepLinks.dispatchWechatHandoffToken,
        })
      } catch (error) {
        log.error('[IPC] wechatLoginPopup error:', error)
        return false
      }
    },
  )
}
