/*
 * Shows the text, number, select, search and multi-line fields, with hints, a suffix, an error and
 * disabled states. The period, the search text and the quiet select are controlled by state here,
 * and the rest keep their own values.
 */
import { useState } from 'react'
import { Input } from '#app/kit/form/field/Input.tsx'
import { NumberInput } from '#app/kit/form/field/NumberInput.tsx'
import { QuietSelect } from '#app/kit/form/field/QuietSelect.tsx'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { Pair, Section } from '#showcase/kit/layout.tsx'
import { useWords } from '#showcase/kit/useWords.ts'

export function Fields() {
  const words = useWords()
  // Starts outside the accepted range, so the error is visible from the first render. Null stands
  // for no number and counts as invalid too.
  const [period, setPeriod] = useState<number | null>(300)
  const [query, setQuery] = useState('ETH')
  // The value is the position in the list, as a number: crypto is 0, stocks 1 and futures 2.
  // Reordering the words changes which market a value means.
  const markets = [words.crypto, words.stocks, words.futures].map((label, value) => ({ value, label }))
  // Held as text, so the quiet select gets its options with the numbers turned into strings; '0'
  // is crypto.
  const [market, setMarket] = useState('0')
  // Both ends are accepted: 2 and 250 are valid, 1 and 251 are not. A valid period makes the
  // `error` prop false instead of a message.
  const isPeriodValid = period !== null && period >= 2 && period <= 250
  return (
    <Section title="Fields">
      <Pair>
        <Input label={words.name} hint={words.nameHint} defaultValue="Breakout above range" />
        <Input label={words.price} suffix="USDT" inputMode="decimal" defaultValue="3800.00" />
      </Pair>
      <Pair>
        <NumberInput
          label={words.period}
          error={!isPeriodValid && words.periodError}
          value={period}
          onType={setPeriod}
        />
        <Input label={words.price} disabled defaultValue="3611.60" />
      </Pair>
      <Pair>
        <Select aria-label="Market" options={markets} />
        <Select aria-label="Market, disabled" options={markets} disabled />
      </Pair>
      <QuietSelect
        label="Market, as a word"
        options={markets.map(({ value, label }) => ({ value: String(value), label }))}
        value={market}
        onChange={setMarket}
      />
      <SearchField aria-label={words.search} value={query} onChange={(event) => setQuery(event.target.value)} />
      <Textarea label={words.note} placeholder={words.nameHint} autoResize rows={2} maxRows={6} />
    </Section>
  )
}
