/*
 * Draws the strip at the top of the program in two forms, one for a desktop window and one for a
 * browser page. Both share the brand and the global actions, whose rows come in from the caller
 * and pass through useShownRows. The desktop form adds the window controls and a named area that
 * maximizes on a double click.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { ProductMark } from '#app/kit/ProductMark.tsx'
import { isDesktopHost } from '#services/config/shell.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useChartInstrumentTitle } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { RowControl } from '#workbench/controls/RowControl.tsx'
import type { ControlRow } from '#workbench/places/rows.ts'
import { useShownRows } from '#workbench/places/useShownRows.ts'
import { UpdateHint } from './UpdateHint.tsx'
import { callWindow, WindowControls } from './WindowControls.tsx'
import './TitleBar.css'

interface HeaderProps {
  actions: readonly ControlRow[]
}

/** The top of a desktop window, whose frame the page draws itself. */
export function TitleBar({ actions }: HeaderProps) {
  const { t } = useI18n()
  // Read from the root element at each render without a subscription, so a later change of the
  // attribute shows only at the next render. It decides the side: controls come first on a Mac and
  // last elsewhere.
  const isMac = document.documentElement.getAttribute('data-ui-os') === 'macos'
  return (
    <header className="title-bar">
      {isMac && <WindowControls isMac />}
      <Brand />
      <DragArea />
      <GlobalActions actions={actions} label={t('chrome.globalActions')} />
      {!isMac && <WindowControls isMac={false} />}
    </header>
  )
}

/** The same strip in a browser, which has a window frame of its own. */
export function WebAppHeader({ actions }: HeaderProps) {
  const { t } = useI18n()
  return (
    <header className="title-bar" aria-label={t('chrome.globalNav')}>
      <Brand />
      <GlobalActions actions={actions} label={t('chrome.webGlobalActions')} />
    </header>
  )
}

function Brand() {
  const { t } = useI18n()
  return (
    <div role="group" className="title-bar__brand" aria-label={t('chrome.productNameSpaced')}>
      <ProductMark />
      <h1>{t('chrome.productName')}</h1>
      {isDesktopHost() && <UpdateHint />}
    </div>
  )
}

function DragArea() {
  const { t } = useI18n()
  const titleOf = useChartInstrumentTitle(0)
  const symbol = useAppStore((state) => state.currentSymbol)
  // No symbol or an empty title both leave this falsy, and the label then takes the fallback text.
  const name = symbol && titleOf(symbol).title
  return (
    <div
      role="group"
      className="title-bar__drag"
      aria-label={name ? t('chrome.workspaceCurrent', { name }) : t('chrome.workspaceFallback')}
      onDoubleClick={() => void callWindow('maximizeWindow')}
    />
  )
}

/**
 * The label is a parameter because the desktop and browser strips name this group differently. The
 * rows keep the order useShownRows gives them.
 */
function GlobalActions({ actions, label }: HeaderProps & { label: string }) {
  return (
    <div role="group" className="title-bar__actions" data-shortcut-scope="chart" aria-label={label}>
      {useShownRows(actions).map((row) => (
        <RowControl key={row.id} row={row} />
      ))}
    </div>
  )
}
