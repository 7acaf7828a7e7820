/*
 * Gathers the Japanese texts from the folders beside it into one catalog, leaving out three
 * folders.
 */
import { assembleCatalog, type LocaleCatalog } from './assembleCatalog.ts'

/**
 * The pattern asks for at least one folder, so this module does not match itself, while
 * `holdingDay/ja.ts` and `holdingDay/pane/ja.ts` both do. `eager` makes the texts available at
 * once, without promises, and `import: 'default'` hands over each file's exported object, so a
 * text file must keep its default export.
 */
export const catalog = assembleCatalog(
  import.meta.glob<LocaleCatalog>(
    ['./*/**/ja.ts', '!./learningCenter/**', '!./logicUi/engine/**', '!./analysisData/**'],
    { eager: true, import: 'default' },
  ),
)
