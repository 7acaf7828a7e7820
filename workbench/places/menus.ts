/*
 * Builds the rows of two toolbar menus. The analyses are derived once, at module load, from the
 * indicator catalogue, so an entry added there appears here too unless its type is filtered out.
 * They carry an `indicatorType` in place of a `run`, which leaves the switching to the reader of
 * the row. The strategy entries are written by hand and each brings its own `run`.
 */
import { BookOpen, CirclePlay, FlaskConical, LibraryBig } from 'lucide-react'
import { renderResearchToolIcon } from '#chart/host/legend/renderResearchToolIcon.tsx'
import { ADVANCED_INDICATOR_CATALOG } from '#chart/indicators/catalogue/advancedIndicatorCatalog.ts'
import { downloadPineKnowledgeBase } from '#scripts/editor/downloadPineKnowledgeBase.ts'
import { playTeachVideo, teachVideoCategoryState } from '#features/education/videos/teachVideoScreen.ts'
import { openScriptGallery } from '#scripts/gallery/galleryStore.ts'
import { toggleStudioLater } from '#scripts/studio/studioDock.ts'
import type { AnalysisRow, MenuItemRow } from './rows.ts'

/** The analyses that the toolbar switches on and off. */
export const RESEARCH_MENU: readonly AnalysisRow[] = ADVANCED_INDICATOR_CATALOG.filter(
  ({ type }) => type !== 'MAIN_FORCE',
).map(({ type, feature, labelKey, descriptionKey }) => ({
  id: type,
  feature,
  indicatorType: type,
  labelKey,
  descriptionKey,
  // The catalogue gives a type and no picture, so the glyph is a function that draws the one for
  // this type when it is called.
  icon: () => renderResearchToolIcon(type),
}))

/** The toolbar has no strategy button while this is empty. */
export const STRATEGY_MENU: readonly MenuItemRow[] = [
  {
    id: 'strategy-film',
    // Only the state 'empty' hides the row. Any other answer keeps it.
    when: () => teachVideoCategoryState('strategy') !== 'empty',
    labelKey: 'toolbar.topbar.strategyItems.tutorial',
    descriptionKey: 'toolbar.topbar.strategyItems.tutorialDesc',
    icon: CirclePlay,
    run: () => playTeachVideo('strategy'),
  },
  {
    id: 'script-gallery',
    startsGroup: true,
    labelKey: 'toolbar.topbar.strategyItems.square',
    descriptionKey: 'toolbar.topbar.strategyItems.squareDesc',
    icon: LibraryBig,
    run: () => openScriptGallery(),
  },
  {
    id: 'script-studio',
    labelKey: 'toolbar.topbar.strategyItems.backtest',
    descriptionKey: 'toolbar.topbar.strategyItems.backtestDesc',
    icon: FlaskConical,
    shortcutId: 'TOGGLE_EDITOR',
    run: toggleStudioLater,
  },
  {
    id: 'function-reference',
    labelKey: 'toolbar.topbar.strategyItems.downloadKb',
    descriptionKey: 'toolbar.topbar.strategyItems.downloadKbDesc',
    icon: BookOpen,
    // `void` drops the result, since `run` returns nothing and the menu doesn't wait for the
    // download.
    run: () => void downloadPineKnowledgeBase(),
  },
]
