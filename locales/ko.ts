/*
 * Builds the Korean catalog at load time from the ko.ts files in subfolders.
 */
import { assembleCatalog, type LocaleCatalog } from './assembleCatalog.ts'

export const catalog = assembleCatalog(
  import.meta.glob<LocaleCatalog>(
    ['./*/**/ko.ts', '!./learningCenter/**', '!./logicUi/engine/**', '!./analysisData/**'],
    { eager: true, import: 'default' },
  ),
)
