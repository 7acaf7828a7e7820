/*
 * Renders one recognized Wyckoff structure as three groups: its state and range, its events, and
 * its price levels with a button that asks the AI about it. Prices and times are formatted by the
 * first chart's text helpers, so the card reads like that chart. The event rows share the
 * highlight in the recognition store: pressing a row writes it, and the rows read it back to show
 * which one is pressed.
 */
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { askAboutWyckoff } from '#agent/asking/objects/wyckoffAsk.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import {
  DirectionChip,
  SettingsActions,
  SettingsGroup,
  SettingsHint,
  TermList,
} from '#features/analyses/sheet/controls.tsx'
import { useFirstChartTexts } from '#features/analyses/sheet/firstChart.tsx'
import { useUncoverAgent } from '#features/analyses/sheet/useUncoverAgent.ts'
import type { WyckoffEvent, WyckoffStructure } from '#packages/core/analysis/wyckoff.ts'
import {
  isBullishWyckoffKind,
  isWyckoffEventType,
  WYCKOFF_CONFIDENCE_KEYS,
  WYCKOFF_KIND_KEYS,
  WYCKOFF_PHASE_KEYS,
  WYCKOFF_PHASE_NOTE_KEYS,
  WYCKOFF_STATE_KEYS,
  WYCKOFF_VOLUME_CLASS_KEYS,
  wyckoffEventCode,
  wyckoffEventNameKey,
} from '#packages/core/analysis/wyckoffVocabulary.ts'
import { WyckoffStructureStore } from '#state/analyses/recognitionStores.ts'
import './WyckoffStructureCard.css'

export function WyckoffStructureCard({ structure }: { structure: WyckoffStructure }) {
  const { t } = useI18n()
  const { priceText, timeText } = useFirstChartTexts()
  const showAllEvents = WyckoffStructureStore(({ params }) => params.showAllEvents)
  const { kind, phase, range, levels, pnf } = structure
  // Newest events come first. An event whose type is not in the vocabulary is dropped even when it
  // is major, since the rows look up a code and a name by type. With showAllEvents off, only major
  // events remain, so the list can be empty although the structure has events.
  const events = structure.events
    .filter(({ type, major }) => isWyckoffEventType(type) && (major || showAllEvents))
    .toSorted((a, b) => b.t - a.t)
  const uncoverAgent = useUncoverAgent()
  const name = t(WYCKOFF_KIND_KEYS[kind])
  // The question carries the structure itself plus a short description in the user's language.
  // With support shown as 10 and resistance as 12, the detail is the state, the phase and "10 –
  // 12", joined by middle dots.
  const ask = () => {
    const bounds = `${priceText(range.support)} – ${priceText(range.resistance)}`
    const detail = [t(WYCKOFF_STATE_KEYS[structure.state]), t(WYCKOFF_PHASE_KEYS[phase]), bounds].join(' · ')
    askAboutWyckoff(structure, { name, detail }, uncoverAgent)
  }
  // The colour of the chip follows the kind of structure, while its text names the state, so the
  // same state can appear in either colour.
  const state = (
    <DirectionChip direction={isBullishWyckoffKind(kind) ? 'bull' : 'bear'}>
      {t(WYCKOFF_STATE_KEYS[structure.state])}
    </DirectionChip>
  )
  // A hypothesis is named as such in the title, so it can't be mistaken for a confirmed structure.
  // A range without an end time is still open and shows "…" after its start. Without pnf, its two
  // rows become empty entries in the list of terms and the hint on columns is left out.
  return (
    <>
      <SettingsGroup
        title={structure.hypothesis ? t('chartUi.wyckoff.legend.hypothesisOf', { kind: name }) : name}
        aside={state}
      >
        {structure.unproven && <SettingsHint>{t('chartUi.wyckoff.card.unproven')}</SettingsHint>}
        <TermList
          terms={[
            [t('chartUi.wyckoff.card.phase'), t(WYCKOFF_PHASE_KEYS[phase])],
            [t('chartUi.wyckoff.card.confidence'), t(WYCKOFF_CONFIDENCE_KEYS[structure.confidence])],
            [t('chartUi.wyckoff.card.resistance'), priceText(range.resistance)],
            [t('chartUi.wyckoff.card.support'), priceText(range.support)],
            [t('chartUi.wyckoff.card.range'), `${timeText(range.startT)} – ${range.endT ? timeText(range.endT) : '…'}`],
          ]}
        />
        <SettingsHint>{t(WYCKOFF_PHASE_NOTE_KEYS[phase])}</SettingsHint>
        {structure.springMissing && <SettingsHint>{t('chartUi.wyckoff.card.springMissing')}</SettingsHint>}
      </SettingsGroup>
      <SettingsGroup title={t('chartUi.wyckoff.card.events')}>
        {events.length === 0 && <SettingsHint>{t('chartUi.wyckoff.card.noEvents')}</SettingsHint>}
        {events.map((event) => (
          <WyckoffEventRow key={`${event.type}:${event.t}`} structure={structure} event={event} />
        ))}
      </SettingsGroup>
      <SettingsGroup title={t('chartUi.wyckoff.card.levels')}>
        <TermList
          terms={[
            [t('chartUi.wyckoff.card.invalidation'), priceText(levels.invalidation)],
            [t('chartUi.wyckoff.card.measured1'), priceText(levels.measured1)],
            [t('chartUi.wyckoff.card.measured2'), priceText(levels.measured2)],
            pnf && [t('chartUi.wyckoff.card.pnfConservative'), priceText(pnf.conservative)],
            pnf && [t('chartUi.wyckoff.card.pnfAggressive'), priceText(pnf.aggressive)],
          ]}
        />
        {pnf && (
          <SettingsHint>
            {t('chartUi.wyckoff.card.pnfColumns', {
              columns: pnf.columns,
              box: priceText(pnf.box),
              reversal: pnf.reversal,
            })}
          </SettingsHint>
        )}
        <SettingsActions>
          <AskAiButton scene="wyckoff.card" size="sm" showLabel onAsk={ask} />
        </SettingsActions>
      </SettingsGroup>
    </>
  )
}

/** Pressing it points the event out on the chart. */
function WyckoffEventRow({ structure: { id, kind }, event }: { structure: WyckoffStructure; event: WyckoffEvent }) {
  const { t } = useI18n()
  const { priceText, timeText } = useFirstChartTexts()
  // The selector returns a boolean, so a change of highlight renders again only the rows whose own
  // answer flips. The structure's id is compared as well as the time, because another structure
  // may have an event at the same time.
  const isActive = WyckoffStructureStore(({ highlight }) => highlight?.structureId === id && highlight.t === event.t)

  // A toggle: pressing the active row clears the highlight, and pressing another one replaces it.
  // In both cases the row's structure becomes the selected one. The actions are read from the
  // store at the press, so the row needs no subscription for them.
  function pick(): void {
    const { select, setHighlight } = WyckoffStructureStore.getState()
    select(id)
    setHighlight(isActive ? null : { structureId: id, t: event.t })
  }

  // Both figures are rounded to one decimal: a volume ratio of 2.34 reads 2.3.
  return (
    <Tooltip
      content={t('chartUi.wyckoff.card.volumeRatio', {
        ratio: event.volumeRatio.toFixed(1),
        spread: event.spreadAtr.toFixed(1),
      })}
    >
      <button type="button" className="wyckoff-event" aria-pressed={isActive} onClick={pick}>
        <b>{wyckoffEventCode(event.type)}</b>
        <span>
          {t(wyckoffEventNameKey(kind, event.type))}
          {event.volumeClass && ` · ${t(WYCKOFF_VOLUME_CLASS_KEYS[event.volumeClass])}`}
        </span>
        <small>{`${timeText(event.t)} · ${priceText(event.p)}`}</small>
      </button>
    </Tooltip>
  )
}
