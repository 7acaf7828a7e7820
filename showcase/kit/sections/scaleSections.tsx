/*
 * Holds two independent sections, one for the type scale and one for the control sizes. The type
 * samples are static and get their look from CSS variables named after their fields. The control
 * rows repeat the same five controls per size and share one timeframe state, while their button
 * text follows the current locale.
 */
import { Pencil } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { Row, Section } from '#showcase/kit/layout.tsx'
import { useWords } from '#showcase/kit/useWords.ts'

/**
 * Both fields become the end of a CSS variable name: 'caption' with 'regular' reads
 * --ks-ds-p-font-size-caption and --ks-ds-p-font-weight-regular. The size doubles as the React key
 * and must stay unique.
 */
const SAMPLES = [
  { size: 'display', weight: 'bold', text: '3611.60' },
  { size: 'heading', weight: 'bold', text: 'Heading 标题' },
  { size: 'title', weight: 'medium', text: 'Title 見出し' },
  { size: 'body', weight: 'regular', text: 'Body 正文 본문' },
  { size: 'caption', weight: 'regular', text: 'Caption 说明' },
]

/**
 * Built once when the module loads, so the rows get the same array on every render.
 */
const TIMEFRAMES = ['1h', '4h'].map((value) => ({ value, label: value }))

export function Type() {
  return (
    <Section title="Type">
      <p className="kit-type">
        {SAMPLES.map(({ size, weight, text }) => (
          <span
            key={size}
            style={{ fontSize: `var(--ks-ds-p-font-size-${size})`, fontWeight: `var(--ks-ds-p-font-weight-${weight})` }}
          >
            {text}
          </span>
        ))}
      </p>
    </Section>
  )
}

export function Sizes() {
  const words = useWords()
  // One state for three segmented controls: choosing '4h' in the sm row also selects it in md and
  // lg.
  const [timeframe, setTimeframe] = useState('1h')
  return (
    <Section title="Sizes">
      {(['sm', 'md', 'lg'] as const).map((size) => (
        <Row key={size}>
          <Input aria-label={`Length, ${size}`} size={size} className="kit-narrow" defaultValue="20" />
          <Select aria-label={`Interval, ${size}`} size={size} options={TIMEFRAMES} />
          <Segmented
            aria-label={`Timeframe, ${size}`}
            size={size}
            options={TIMEFRAMES}
            value={timeframe}
            onChange={setTimeframe}
          />
          <Button size={size}>{words.save}</Button>
          <IconButton aria-label={`Edit, ${size}`} size={size} variant="subtle" icon={<Icon icon={Pencil} />} />
        </Row>
      ))}
    </Section>
  )
}
