import { importWithTexts } from '#app/i18n/i18n.ts'
import { RELOAD_REQUEST_EVENT } from '#packages/core/desktop/closeRequest.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { askBeforeLeaving } from '#services/updates/unsavedContentRegistry.ts'

/** The browser asks by itself before a page with unsaved work goes. In a desktop window nobody sees that question. */
export function guardUnsavedWork(): Release {
  return releaseAll(askBeforeLeaving(), listen(window, RELOAD_REQUEST_EVENT, answerReloadRequest))
}

function answerReloadRequest(event: Event): void {
  event.preventDefault()
  void importWithTexts(() => import('#features/account/exit/guardedExit.ts')).then(({ guardedReload }) =>
    guardedReload(),
  )
}
