/*
 * Fetches a brief's picture, saves it under the brief's file name and confirms the start with a
 * toast. The request, the status check and the saving share one try block, so an error thrown by
 * any of them leads to the same fallback of opening the address.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { saveFile } from '#app/platform/saveFile.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { DailyBrief } from '#packages/core/wire/dailyBriefs.ts'
import { openExternalUrl } from '#services/links/openLinks.ts'
import { pictureAddress } from './briefApi.ts'
import { briefFileName } from './briefTexts.ts'

const log = createLogger('DailyBrief')

/** A picture that can't be fetched is opened instead, where the browser itself may save it. */
export async function downloadBriefImage(brief: DailyBrief, t: Translate): Promise<void> {
  const address = pictureAddress(brief)
  try {
    const response = await fetch(address, { mode: 'cors' })
    // fetch also resolves for a status such as 404, and without this the body of the error
    // response would be saved as the picture.
    if (!response.ok) throw new Error(`http ${response.status}`)
    saveFile(await response.blob(), briefFileName(brief, t))
    queuedToast.success(t('shellUi.dailyBrief.downloadStarted'))
  } catch (failure) {
    log.warn('The picture could not be fetched:', messageOf(failure))
    void openExternalUrl(address)
    queuedToast.info(t('shellUi.dailyBrief.downloadOpened'))
  }
}
