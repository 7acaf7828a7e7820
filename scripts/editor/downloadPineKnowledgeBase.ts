/*
 * Builds a text reference of the Pine functions and the indicator types, and saves it as a file.
 * The modules behind it are loaded only on demand, and a failure in loading, building or saving
 * ends in the same toast and in false.
 */
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { saveFile } from '#app/platform/saveFile.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { byEdition } from '#packages/core/markets/edition.ts'

export const PINE_KNOWLEDGE_BASE_FILENAME = byEdition({
  cn: 'Kestrune-Pine函数知识库.txt',
  global: 'Kestrune-Pine-Function-Reference.txt',
})

const log = createLogger('PineKnowledgeBase')

/** Resolves to whether the file was handed to the browser. A toast tells the user either way. */
export async function downloadPineKnowledgeBase(): Promise<boolean> {
  try {
    // The three load side by side, and if one fails the whole step fails, so no reference with a
    // part left out is saved.
    const [{ getPineStdlibNames }, { buildPineKnowledgeBaseText }, { AVAILABLE_INDICATORS }] = await Promise.all([
      importWithRecovery(() => import('#pine/runtime/registry.ts')),
      importWithRecovery(() => import('#pine/reference/pineKnowledgeBase.ts')),
      importWithRecovery(() => import('#packages/core/indicators/indicatorMeta.ts')),
    ])
    const indicatorTypes = AVAILABLE_INDICATORS.map(({ type }) => type)
    const text = buildPineKnowledgeBaseText(getPineStdlibNames(), indicatorTypes)
    saveFile(new Blob([text], { type: 'text/plain;charset=utf-8' }), PINE_KNOWLEDGE_BASE_FILENAME)
    queuedToast.success(t('scriptStudio.backtestExport.kbDownloaded'))
    return true
  } catch (error) {
    log.warn('The function reference could not be made.', error)
    queuedToast.error(t('scriptStudio.backtestExport.kbDownloadFailed'))
    return false
  }
}
