/*
 * Lays out the same five controls in one row for each size: sm, md and lg. The segmented controls
 * of all rows read and write one timeframe state, so a choice in one row shows in the other two.
 * The input and the select report nothing back, so a change there stays inside that control.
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
 * Label and value are the same text, so '1h' becomes { value: '1h', label: '1h' }. Both the select
 * and the segmented control take this one array.
 */
const TIMEFRAMES = ['1h', '4h'].map((value) => ({ value, label: value }))

export function Sizes() {
  const words = useWords()
  // The start value has to be one of the TIMEFRAMES values for a segment to match it.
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
