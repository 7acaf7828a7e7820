/*
 * Shows the badges in each tone, as text and as dots, then data badges, a removable filter badge
 * and two notices. The one piece of state is whether the filter badge is still there.
 */
import { useState } from 'react'
import { Badge } from '#app/kit/button/Badge.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { Row, Section } from '#showcase/kit/layout.tsx'
import { useWords } from '#showcase/kit/useWords.ts'

/**
 * Used for the text badges and again for the dots. Accent and success read as live, the other
 * three as delayed.
 */
const TONES = ['neutral', 'accent', 'success', 'warning', 'danger'] as const

export function Badges() {
  const words = useWords()
  // Removing the badge sets this to false and nothing here sets it back, so it returns when the
  // section is mounted again.
  const [hasFilter, setHasFilter] = useState(true)
  return (
    <Section title="Badges and notices">
      <Row>
        {TONES.map((tone) => (
          <Badge key={tone} tone={tone}>
            {tone === 'accent' || tone === 'success' ? words.live : words.delayed}
          </Badge>
        ))}
      </Row>
      <Row>
        <Badge kind="data" tone="up">
          +1.27%
        </Badge>
        <Badge kind="data" tone="down">
          −2.14%
        </Badge>
        <Badge kind="data">0.00%</Badge>
        {TONES.map((tone) => (
          <Badge key={tone} tone={tone} dot />
        ))}
        {hasFilter && (
          <Badge kind="filter" removeLabel="Remove the filter" onRemove={() => setHasFilter(false)}>
            {words.crypto}
          </Badge>
        )}
      </Row>
      <InlineNotice>{words.behind}</InlineNotice>
      <InlineNotice tone="info">{words.nameHint}</InlineNotice>
    </Section>
  )
}
