import type { ReviewFact, ReviewRichText } from '#packages/core/canvas/ReviewCanvas.ts'
import { isNumericText, parseRichText, splitNumberAndUnit } from './richText.ts'
import './RichTextView.css'

export function RichTextView({ value }: { value: ReviewRichText }) {
  return parseRichText(value).map((segment, index) =>
    segment.kind === 'fact' ? <FactChip key={index} fact={segment.fact} splitUnit /> : segment.text,
  )
}

interface FactChipProps {
  fact: ReviewFact
  focusable?: boolean
  /** Only the number is marked, and its unit reads on as text. */
  splitUnit?: boolean
  numeric?: boolean
}

/** A figure of an answer. Pointing at one that has a source shows it, inside a `ProvenanceTooltipLayer`. */
export function FactChip({
  fact: { text, source, tone },
  focusable = true,
  splitUnit = false,
  numeric = isNumericText(text),
}: FactChipProps) {
  const parts = splitUnit ? splitNumberAndUnit(text) : undefined
  const look = { 'data-numeric': numeric || undefined, 'data-tone': tone ?? undefined }
  const shown = parts?.number ?? text
  return (
    <>
      {source ? (
        <span className="canvas-fact ks-ab-prov" data-prov={source} {...look} {...(focusable && { tabIndex: 0 })}>
          {shown}
        </span>
      ) : (
        <span className="canvas-fact" {...look}>
          {shown}
        </span>
      )}
      {parts && parts.separator + parts.unit}
    </>
  )
}
