/*
 * Runs the resonance vote for the chart around it and floats a lamp over that chart. The lamp
 * reads the snapshot kept under the chart's id and turns the votes into a needle position, a
 * colour and a label. It also measures itself and reports its box in chart coordinates to the
 * controller, for as long as it is mounted. The tooltip lists the single votes of the same
 * snapshot.
 */
import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { ResonanceAskButton } from '#agent/asking/objects/chartAskButtons.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useResonanceMarks } from '#chart/host/analyses/useResonanceMarks.ts'
import { useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import type { LayerProps } from '#chart/host/layers/ChartLayer.ts'
import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import type { ResonanceSnapshot } from '#packages/core/analysis/resonance.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { ResonancePanelStore, useResonanceSnapshot } from '#state/analyses/ResonancePanelStore.ts'
import { BIAS_KEYS, STATE_KEYS } from './resonanceTexts.ts'
import './resonance.css'

/** From this share on, the needle takes the colour of the leading side. */
const LEADING_PERCENT = 60

/** Runs the vote on the surrounding chart, and shows its lamp. */
export function ResonanceLayer({ compact }: LayerProps) {
  // Called ahead of the lamp's conditions, so it keeps running when the lamp is switched off or
  // the chart is compact.
  useResonanceMarks()
  const hasLamp = ResonancePanelStore(
    ({ config }) =>
      config.enabled && config.showFloatingLamp && config.mountedIndicators.some(({ enabled }) => enabled),
  )
  return hasLamp && !compact && <ResonanceLamp />
}

function ResonanceLamp() {
  const { t } = useI18n()
  const chart = useHostedChart()
  const snapshot = useResonanceSnapshot(chart.chartId)
  const isDock = useUsesSheets()
  const lampRef = useRef<HTMLDivElement>(null)
  const insetBottom = useStore(chart.status, (status) => status.insetBottom)
  // A change of dock or bottom inset can move the lamp without resizing it, which a
  // `ResizeObserver` does not report. Running the effect again measures it anew.
  useEffect(() => reportBox(chart, lampRef.current!), [chart, isDock, insetBottom])
  const { state, longVotes: long, shortVotes: short, totalEnabledIndicators: total } = snapshot
  // The middle, 50, means a balance. Five long and one short vote of eight give 50 + 50 × 4 / 8 =
  // 75. With no voters the divisor is 1, and the needle stays at 50.
  const percent = Math.round(50 + (50 * (long - short)) / Math.max(1, total))
  // The limits mirror each other: 60 and above is long, 40 and below is short. Three long and two
  // short votes of ten give 55, which is still neutral.
  const tone = percent >= LEADING_PERCENT ? 'long' : percent <= 100 - LEADING_PERCENT ? 'short' : 'neutral'
  const label = t(STATE_KEYS[state])
  // The tooltip is disabled in the dock, so the label there adds the count of the larger side,
  // such as 5/8, unless the state is mixed.
  return (
    <div ref={lampRef} className="resonance-lamp" data-state={state} data-dock={isDock || undefined}>
      <Tooltip disabled={isDock} placement="bottom" content={<ResonanceVoteTooltip snapshot={snapshot} />}>
        <div
          role="meter"
          className="resonance-lamp__meter"
          aria-label={t('chartUi.resonance.lampAria', { state: label, percent })}
          aria-valuemin={0}
          aria-valuemax={100}
          aria-valuenow={percent}
          aria-valuetext={t('chartUi.resonance.lampAriaVotes', { state: label, long, short })}
        >
          <span className="resonance-lamp__track">
            <i className="resonance-dot" data-tone={tone} style={{ left: `${percent}%` }} />
          </span>
          <span className="resonance-lamp__label">
            {label}
            {isDock && state !== 'mixed' && ` ${Math.max(long, short)}/${total}`}
          </span>
        </div>
      </Tooltip>
      <ResonanceAskButton look="mark" />
    </div>
  )
}

/** Tells the engine where the lamp stands, so that no label lies under it. */
function reportBox(chart: HostedChart, lamp: HTMLElement): Release {
  const { controller } = chart
  const { main } = controller.getCanvasElements()
  function update(): void {
    const [own, canvas] = [lamp.getBoundingClientRect(), main.getBoundingClientRect()]
    // A canvas without width has no scale, and the division below would give no usable number. The
    // last reported box then stays in force.
    if (chart.isDisposed || canvas.width === 0) return
    // Both rectangles are in window coordinates, which the interface zoom scales.
    const toChart = (px: number) => Math.round((px * controller.getViewport().getConfig().width) / canvas.width)
    // With a viewport 800 wide and a canvas that measures 1000 in the window, an offset of 125
    // becomes 100.
    const [x, y] = [toChart(own.x - canvas.x), toChart(own.y - canvas.y)]
    controller.setResonanceLampBox({ x, y, width: toChart(own.width), height: toChart(own.height) })
  }
  // An observer also reports once when it starts to observe, which delivers the first box. The
  // canvas is watched too, because its size sets both the scale and the lamp's relative place.
  const observer = new ResizeObserver(update)
  observer.observe(lamp)
  observer.observe(main)
  // Clearing the box frees the space for labels again. The chart may be disposed before this runs,
  // and its controller is then left alone.
  return () => {
    observer.disconnect()
    if (!chart.isDisposed) controller.setResonanceLampBox(null)
  }
}

function ResonanceVoteTooltip({
  snapshot: { votes, longVotes, shortVotes, neutralVotes },
}: {
  snapshot: ResonanceSnapshot
}) {
  const { t } = useI18n()
  if (votes.length === 0) return t('chartUi.resonance.calculating')
  return (
    <div className="resonance-votes" role="group" aria-label={t('chartUi.resonance.voteDetail')}>
      {t('chartUi.resonance.voteSummary', { short: shortVotes, neutral: neutralVotes, long: longVotes })}
      {votes.map(({ type, bias }) => (
        <span key={type}>
          <i className="resonance-dot" data-tone={bias} />
          {`${t(`chartUi.resonance.voters.${type}.label`)} · ${t(BIAS_KEYS[bias])}`}
        </span>
      ))}
    </div>
  )
}
