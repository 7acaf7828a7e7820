import { use, type ComponentProps, type ReactNode } from 'react'
import { evidenceAnchorId } from '#agent/answers/evidence/evidenceAnchors.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import type { EvidenceQuality } from '#packages/core/agent/Turn.ts'
import { CitedEvidence } from './CitedEvidence.ts'
import './evidence.css'

interface MarketEvidenceFrameProps extends Omit<ComponentProps<'section'>, 'title' | 'id'> {
  turnId: string
  item: { id: string; kind?: string; quality?: EvidenceQuality }
  title: ReactNode
  /** Stands at the right of the title, muted. */
  aside?: ReactNode
}

/** What all evidence of an answer looks like: its number, its title, how whole it is, and its content. */
export function MarketEvidenceFrame({ turnId, item, title, aside, children, ...rest }: MarketEvidenceFrameProps) {
  const { id, kind, quality } = item
  return (
    <section
      id={evidenceAnchorId(turnId, id)}
      className="evidence"
      tabIndex={-1}
      data-evidence-id={id}
      data-evidence-kind={kind}
      data-quality={quality}
      {...rest}
    >
      <header className="evidence__head">
        <EvidenceNumber id={id} />
        <h5>{title}</h5>
        {aside && <span className="evidence__aside">{aside}</span>}
        {quality && <QualityBadge quality={quality} />}
      </header>
      {children}
    </section>
  )
}

export function EvidenceNumber({ id }: { id: string }) {
  const number = use(CitedEvidence).indexOf(id) + 1
  return <span className="evidence__number">{number > 0 && number}</span>
}

/** Complete evidence has no badge, so that one at first glance tells what is missing or old. */
export function QualityBadge({ quality }: { quality: EvidenceQuality }) {
  const { t } = useI18n()
  if (quality === 'complete') return null
  return <Badge tone={quality === 'stale' ? 'warning' : 'neutral'}>{t(`chartAgent.evidence.quality.${quality}`)}</Badge>
}
