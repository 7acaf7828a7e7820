/*
 * Shows the controls for choosing: segments, chips for one or several values, checkboxes,
 * switches, a slider and a colour field. The segments, chips, slider and colour field are
 * controlled by state in the section, while the checkboxes and switches look after themselves. The
 * option lists are rebuilt on each render from the current words, so labels follow the language
 * and the stored values stay the same.
 */
import { useState } from 'react'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { FilterChips, ToggleChips } from '#app/kit/form/choice/Chips.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { ColorField } from '#app/kit/form/value/ColorField.tsx'
import { Slider } from '#app/kit/form/value/Slider.tsx'
import { Pair, Row, Section } from '#showcase/kit/layout.tsx'
import { useWords } from '#showcase/kit/useWords.ts'

export function Choices() {
  const words = useWords()
  // State holds the option's value, not its label, so it must be one of the values listed below.
  const [scale, setScale] = useState('linear')
  const [market, setMarket] = useState('crypto')
  // A list, because several of these chips can be pressed at once.
  const [shown, setShown] = useState(['stocks'])
  // Passed to the slider as a number and again as text, so 40 is given as `40%`.
  const [opacity, setOpacity] = useState(40)
  const [color, setColor] = useState('#0891b2')
  // The indexed scale is disabled, and its title says what it would need.
  const scales = [
    { value: 'linear', label: words.linear },
    { value: 'log', label: words.log, title: 'Equal steps for equal ratios' },
    { value: 'indexed', label: '100', title: 'Needs a second instrument', disabled: true },
    { value: 'percent', label: words.percent },
  ]
  // `as const` keeps the three names as literal types, so each can serve as a key of `words`.
  const markets = (['stocks', 'crypto', 'futures'] as const).map((value) => ({ value, label: words[value] }))
  // The same markets with a count by position: 12 for stocks, 4 for crypto and 0 for futures,
  // which is also disabled. The list of counts must grow with the markets, or a new one would get
  // undefined.
  const counted = markets.map((option, index) => ({ ...option, count: [12, 4, 0][index], disabled: index === 2 }))
  // Removes the value if it is there and appends it if not: from ['stocks'], pressing crypto gives
  // ['stocks', 'crypto'], and pressing stocks then leaves ['crypto']. Either way a new array is
  // made, as React skips an update that gets the same one.
  const toggle = (value: string) =>
    setShown(shown.includes(value) ? shown.filter((other) => other !== value) : [...shown, value])
  return (
    <Section title="Choices">
      <Row>
        <Segmented aria-label="Scale" size="md" options={scales} value={scale} onChange={setScale} />
      </Row>
      <Row label="One">
        <FilterChips aria-label="One market" options={markets} value={market} onChange={setMarket} />
      </Row>
      <Row label="Several">
        <ToggleChips aria-label="Several markets" options={counted} pressed={shown} onToggle={toggle} />
      </Row>
      <Pair>
        <Checkbox label={words.average} defaultChecked hint={words.nameHint} />
        <Checkbox label={words.period} error={words.periodError} />
      </Pair>
      <Row>
        <Checkbox label={words.grid} />
        <Checkbox label={words.stocks} indeterminate />
        <Checkbox label={words.futures} defaultChecked disabled />
      </Row>
      <Row>
        <Switch label={words.magnet} defaultChecked />
        <Switch label={words.log} />
        <Switch label={words.live} defaultChecked disabled />
        <Switch aria-label="Small" size="sm" />
        <Switch aria-label="Large" size="lg" defaultChecked />
      </Row>
      <Row>
        <Slider
          aria-label="Opacity"
          min={0}
          max={100}
          value={opacity}
          valueText={`${opacity}%`}
          onChange={setOpacity}
        />
        <ColorField label="Color" value={color} onChange={setColor} />
      </Row>
    </Section>
  )
}
