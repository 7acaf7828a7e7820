// What the workbench knows of the scans. The page's first script holds this file, so it imports nothing of them.
import { importForUser, t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { openStudioLater } from '#scripts/studio/studioDock.ts'
import { eventBus } from '#services/events/pageEvents.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'open-reverse-scan': undefined
    'script-editor:open-reverse': undefined
  }
}

/** The user sees the studio open before the dialog covers it. */
const SETTINGS_DELAY_MS = 300

const log = createLogger('RankScan')

export function openStudioAndRank(): void {
  openStudioLater()
  setTimeout(() => eventBus.emit('script-editor:open-reverse'), SETTINGS_DELAY_MS)
}

/** The request is kept in the scan's store, so it is not lost on a studio that is still loading. */
export function openRankLater(): void {
  importForUser(() => import('./useRankScan.ts')).then(
    ({ openRankSettings }) => openRankSettings(),
    (error: unknown) => {
      log.error('The rank could not be loaded.', error)
      notify.error(t('scriptStudio.editor.loadFailed'))
    },
  )
}
