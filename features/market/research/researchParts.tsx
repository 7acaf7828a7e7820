import { Lock } from 'lucide-react'
import { useEffect, useRef, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { resolveAndOpenStock } from '#market-data/instruments/resolveAndOpenStock.ts'

const TREND = { width: 120, height: 32, margin: 2 }

/** The data service has not switched the source on. */
export function ServiceNotOpened({ reasonKey }: { reasonKey: string }) {
  const { t } = useI18n()
  return (
    <EmptyState
      className="market-section__empty"
      icon={<Icon icon={Lock} size="lg" />}
      title={t('marketIntel.common.serviceNotOpened')}
      description={t(reasonKey)}
    />
  )
}

/** The course of a few values. A single one has none. */
export function MiniTrendLine({ points, label }: { points: readonly number[]; label: string }) {
  if (points.length < 2) return null
  const [min, max] = [Math.min(...points), Math.max(...points)]
  const { width, height, margin } = TREND
  const yOf = (value: number) =>
    max > min ? height - margin - ((value - min) / (max - min)) * (height - 2 * margin) : height / 2
  const line = points.map((value, index) => `${(index / (points.length - 1)) * width},${yOf(value)}`).join(' ')
  return (
    <svg
      className="mini-trend"
      viewBox={`0 0 ${width} ${height}`}
      preserveAspectRatio="none"
      role="img"
      aria-label={label}
    >
      <polyline points={line} />
    </svg>
  )
}

/** Opens an instrument that a text names. A second press, or leaving, ends the first search. */
export function InstrumentOpenButton({ code, name, market }: { code: string; name: string; market: string }) {
  const { t } = useI18n()
  const opening = useRef<AbortController>(undefined)
  useEffect(() => () => opening.current?.abort(), [code])
  const open = () => {
    opening.current?.abort()
    opening.current = new AbortController()
    resolveAndOpenStock({ displaySymbol: code, market }, opening.current.signal)
  }
  return (
    <Button
      size="xs"
      variant="ghost"
      disabled={!code}
      title={t('marketIntel.researchFields.openInstrument')}
      onClick={open}
    >
      {name || code}
    </Button>
  )
}

/** A part of a research panel, with what can be done about it. */
export function ResearchCard({ title, aside, children }: { title: string; aside?: ReactNode; children: ReactNode }) {
  return (
    <section className="research-card">
      <h4>
        {title}
        <span>{aside}</span>
      </h4>
      {children}
    </section>
  )
}
