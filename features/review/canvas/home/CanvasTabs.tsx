/*
 * Draws the tabs for the list, the open canvas and its result. It holds no state: the page of the
 * view is the selected tab, and a choice goes back to the caller.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, Tabs } from '#app/kit/tabs/Tabs.tsx'
import type { CanvasView } from './canvasView.ts'

interface CanvasTabsProps {
  view: CanvasView
  onList: () => void
  onPage: (page: 'edit' | 'result') => void
}

/** The list, the open canvas and its result. */
export function CanvasTabs({ view, onList, onPage }: CanvasTabsProps) {
  const { t } = useI18n()
  const { page, canvasId, canvasName: name, hasResult } = view
  // An open canvas called "Growth" uses the key `tabCanvasNamed`; an empty name uses plain
  // `tabCanvas`.
  const label = (key: 'tabCanvas' | 'tabResult') =>
    name ? t(`aiCanvasHome.app.${key}Named`, { name }) : t(`aiCanvasHome.app.${key}`)
  // The list has its own callback because going there also forgets the open canvas, while the
  // other two pages keep it.
  return (
    <Tabs value={page} onValueChange={(next) => (next === 'list' ? onList() : onPage(next))} className="canvas-tabs">
      <TabList aria-label={t('aiCanvasHome.app.navAria')}>
        <Tab value="list" hasPanel={false}>
          {t('aiCanvasHome.app.tabList')}
        </Tab>
        <Tab value="edit" hasPanel={false} disabled={canvasId === null}>
          {label('tabCanvas')}
        </Tab>
        <Tab value="result" hasPanel={false} disabled={canvasId === null || !hasResult}>
          {label('tabResult')}
        </Tab>
      </TabList>
    </Tabs>
  )
}
