import { useEffect, useRef, useState, type ReactNode } from 'react'
import { localizeChanLunText } from '#app/i18n/localizeChanLunText.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { FloatingPanel } from '#app/kit/dialog/FloatingPanel.tsx'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { InformationalFooter } from '#app/kit/status/InformationalFooter.tsx'
import { barTimeText } from '#chart/engine/axes/time/barTimeText.ts'
import { useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import { replaySituationOf } from '#chart/host/replay/shownSession.ts'
import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import {
  CHANLUN_GRADE_KEYS,
  describeMacdAreas,
  withChartPrices,
} from '#chart/indicators/analyses/chanlun/chanLunTexts.ts'
import { SettingsGroup, SettingsHint, TermList } from '#features/analyses/sheet/controls.tsx'
import type {
  ChanLunDivergence,
  ChanLunEvidence,
  ChanLunSignal,
} from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useMousePositionStore } from '#state/workspace/useMousePositionStore.ts'
import './ChanLunExplainPanel.css'

type Signal = ChanLunSignal | ChanLunDivergence

/** `side` is the edge of the chart that is further from the signal. */
type Explained = { signal: Signal; side: 'left' | 'right' } | undefined

/** A later result may tell when the signal was confirmed, or that it has become void. */
const RESULT_POLL_MS = 250
const SCORES = ['structureScore', 'divergenceScore', 'crossLevelScore', 'timelinessScore', 'penaltyScore'] as const
const DETAIL_KEYS = {
  macdScore: 'chartUi.chanLunExplain.macdCompareScore',
  slopeScore: 'chartUi.chanLunExplain.slopeCompareScore',
  volumeScore: 'chartUi.chanLunExplain.volumeCompareScore',
  compositeScore: 'chartUi.chanLunExplain.compositeScore',
}
const STRUCTURE_KEYS = {
  trend: 'chartUi.chanLunExplain.structureTrend',
  consolidation: 'chartUi.chanLunExplain.structureConsolidation',
}

const percent = (score: number) => Math.round(score * 100)

/**
 * Explains the point or divergence that was clicked on the surrounding chart. While it is open, it follows the pointer to
 * others.
 */
export function ChanLunExplainHost() {
  const chart = useHostedChart()
  const [explained, setExplained] = useState<Explained>()
  useEffect(() => followSignals(chart, setExplained), [chart])
  const isOpen = !!explained
  useEffect(() => {
    if (!isOpen) return undefined
    chart.controller.setSignalExplained(true)
    return () => {
      if (!chart.isDisposed) chart.controller.setSignalExplained(false)
    }
  }, [chart, isOpen])
  useEffect(() => {
    if (!explained) return undefined
    const shown = chart.controller.getChanLunResult()
    const poll = setInterval(() => {
      const result = chart.controller.getChanLunResult()
      if (!result || result === shown) return
      const { type, time } = explained.signal
      const signals = [...result.buySellPoints, ...result.divergences]
      const signal = signals.find((each) => each.type === type && each.time === time)
      // The analysis has taken it back.
      if (!signal) setExplained(undefined)
      else if (signal !== explained.signal && !isDiscoveryPending(signal)) setExplained({ ...explained, signal })
    }, RESULT_POLL_MS)
    return () => clearInterval(poll)
  }, [chart, explained])
  return explained ? <SignalExplanation {...explained} onClose={() => setExplained(undefined)} /> : null
}

/** A first result names the extreme's own bar, at which nothing can be known yet. An exact one follows it. */
function isDiscoveryPending({ explain, index }: Signal): boolean {
  return explain.confirmedAt?.index === index
}

function followSignals(chart: HostedChart, explain: (next: (open: Explained) => Explained) => void): Release {
  const { chartIndex, chartId, controller } = chart
  let hovered: Signal | undefined
  const explained = (signal: Signal): Explained => {
    const viewport = controller.getViewport()
    return { signal, side: viewport.indexToX(signal.index) > viewport.getChartWidth() / 2 ? 'left' : 'right' }
  }
  controller.setOnChanLunSignalClick((signal) => explain(() => explained(signal)))
  return releaseAll(
    () => chart.isDisposed || controller.setOnChanLunSignalClick(undefined),
    useMousePositionStore.subscribe(({ mousePosition }) => {
      const { analysesRenderer } = controller.getContext().renderers
      const signal =
        mousePosition?.chartIndex === chartIndex ? analysesRenderer?.chanLunSignalAt(mousePosition) : undefined
      if (signal && signal !== hovered) explain((open) => open && explained(signal))
      hovered = signal
    }),
    useAppStore.subscribe((state, before) => {
      const [session, earlier] = [state.chartSessions[chartId], before.chartSessions[chartId]]
      const isOtherSeries =
        session?.seriesSymbolKey !== earlier?.seriesSymbolKey || session?.timeframe !== earlier?.timeframe
      const situation = replaySituationOf(chartIndex, state)
      const hasGoneBack =
        situation !== 'live' &&
        (situation !== replaySituationOf(chartIndex, before) || state.replayIndex < before.replayIndex)
      if (isOtherSeries || hasGoneBack) explain(() => undefined)
    }),
  )
}

function SignalExplanation({ signal, side, onClose }: NonNullable<Explained> & { onClose: () => void }) {
  const { t } = useI18n()
  const context = useHostedChart().controller.getContext()
  const Frame = useUsesSheets() ? ChanLunExplainSheet : ChanLunExplainPanel
  const { explain } = signal
  const { runtime, confirmedAt, selectionMeta } = explain
  const isPoint = !('macdArea1' in signal)
  const timeText = (time?: number | null) =>
    typeof time === 'number' ? barTimeText(context, time) : t('chartUi.chanLunExplain.unknown')
  const priced = (lines: readonly string[]) => lines.map((line) => withChartPrices(context, line))
  const confirmedText = confirmedAt ? timeText(confirmedAt.time) : t('chartUi.chanLunExplain.currentSnapshot')
  const divergenceKey = signal.type === 'top' ? 'indicatorsUi.chanlun.divTopBc' : 'indicatorsUi.chanlun.divBottomBc'

  return (
    <Frame
      title={t(isPoint ? `indicatorsUi.chanlun.bspTitle${signal.type}` : divergenceKey)}
      side={side}
      onClose={onClose}
    >
      <SettingsGroup>
        {isPoint && <p className="chanlun-explain__meaning">{t(`indicatorsUi.chanlun.bspMeaning${signal.type}`)}</p>}
        <TermList
          terms={[
            [t('chartUi.chanLunExplain.extremeTime'), timeText(signal.time)],
            [t('chartUi.chanLunExplain.confirmTime'), isDiscoveryPending(signal) ? '…' : confirmedText],
            isPoint &&
              signal.invalidated && [
                t('chartUi.chanLunExplain.invalidatedTime'),
                // A point can be broken before anybody could know it.
                timeText(signal.invalidatedAt && Math.max(signal.invalidatedAt.time, confirmedAt?.time ?? 0)),
              ],
          ]}
        />
        {signal.origin === 'theory' ? (
          <SettingsHint>{t('chartUi.chanLunExplain.theoryOnly')}</SettingsHint>
        ) : (
          <Scores explain={explain} />
        )}
      </SettingsGroup>
      <StructureSection signal={signal} />
      <Lines title={t('chartUi.chanLunExplain.triggersTitle')} mark="✓" lines={priced(explain.triggers)} />
      <Lines
        title={t('chartUi.chanLunExplain.missingTitle')}
        lines={priced(explain.missing)}
        empty={t('chartUi.chanLunExplain.none')}
      />
      <Lines
        title={t('chartUi.chanLunExplain.invalidationTitle')}
        mark="!"
        lines={priced(explain.invalidation)}
        note={t('chartUi.chanLunExplain.invalidationNote')}
      />
      {selectionMeta && (
        <>
          <Lines
            title={t('chartUi.chanLunExplain.selectionTitle', { rank: selectionMeta.selectedRank })}
            lines={selectionMeta.candidates}
          />
          <Lines
            title={t('chartUi.chanLunExplain.discardedTitle')}
            lines={selectionMeta.discarded}
            empty={t('chartUi.chanLunExplain.noDiscard')}
          />
        </>
      )}
      <SettingsGroup>
        <SettingsHint>{t('chartUi.chanLunExplain.primer')}</SettingsHint>
        <SettingsHint>
          {t('chartUi.chanLunExplain.dataRange', {
            from: timeText(runtime?.firstTime),
            to: timeText(runtime?.lastTime),
            bars: runtime?.bars ?? 0,
          })}
          {` · ${t('chartUi.chanLunExplain.algorithmVersion')} ${runtime?.algorithmVersion ?? t('chartUi.chanLunExplain.historyResult')}`}
        </SettingsHint>
        <InformationalFooter />
      </SettingsGroup>
    </Frame>
  )
}

interface FrameProps {
  title: string
  side: 'left' | 'right'
  onClose: () => void
  children: ReactNode
}

function ChanLunExplainPanel({ title, side, onClose, children }: FrameProps) {
  const { t } = useI18n()
  const panelRef = useRef<HTMLDivElement>(null)
  useEscapeClose(onClose, true, panelRef)
  return (
    <FloatingPanel
      ref={panelRef}
      aria-label={t('chartUi.chanLunExplain.panelLabel')}
      className="chanlun-explain"
      data-side={side}
      title={title}
      closeLabel={t('chartUi.chanLunExplain.close')}
      onClose={onClose}
    >
      <div className="analysis-form analysis-panel__body">{children}</div>
    </FloatingPanel>
  )
}

function ChanLunExplainSheet({ title, onClose, children }: FrameProps) {
  return (
    <BottomSheet open upright density="compact" maxHeight={0.6} title={title} onClose={onClose}>
      <div className="analysis-form" data-touch>
        {children}
      </div>
    </BottomSheet>
  )
}

function Scores({ explain }: { explain: ChanLunEvidence }) {
  const { t } = useI18n()
  return (
    <TermList
      terms={[
        [t('chartUi.chanLunExplain.scoreLabel'), `${percent(explain.totalScore)} / 100`],
        [t('chartUi.chanLunExplain.gradeLabel'), t(CHANLUN_GRADE_KEYS[explain.confidence])],
        ...SCORES.map((name) => [t(`chartUi.chanLunExplain.${name}`), percent(explain[name])] as const),
      ]}
    />
  )
}

function StructureSection({ signal }: { signal: Signal }) {
  const { t } = useI18n()
  const lines: string[] = []
  if ('macdArea1' in signal) {
    const { entering: a, leaving: c, decayPercent: pct } = describeMacdAreas(signal)
    lines.push(t('chartUi.chanLunExplain.divergenceStructure') + t(STRUCTURE_KEYS[signal.category]))
    if (signal.origin !== 'theory' && pct !== undefined)
      lines.push(t('chartUi.chanLunExplain.macdSummary', { a, c, pct }))
    else {
      lines.push(t('indicatorsUi.chanlun.divMacdAreaLine', { a, b: c }))
      if (pct !== undefined) lines.push(t('indicatorsUi.chanlun.divDecayLine', { pct }))
    }
  }
  const detail = signal.explain.divergenceDetail
  for (const [name, key] of Object.entries(DETAIL_KEYS))
    if (detail) lines.push(t(key, { score: percent(detail[name as keyof typeof DETAIL_KEYS]) }))
  return lines.length > 0 && <Lines title={t('chartUi.chanLunExplain.sectionStructure')} lines={lines} />
}

function Lines({
  title,
  lines,
  mark = '·',
  empty,
  note,
}: {
  title: string
  lines: readonly string[]
  mark?: string
  empty?: string
  note?: string
}) {
  return (
    <SettingsGroup title={title}>
      {note && <SettingsHint>{note}</SettingsHint>}
      {lines.length === 0 && <SettingsHint>{empty}</SettingsHint>}
      {lines.map((line) => (
        <p key={line} className="chanlun-explain__line" data-mark={mark}>
          {localizeChanLunText(line)}
        </p>
      ))}
    </SettingsGroup>
  )
}
