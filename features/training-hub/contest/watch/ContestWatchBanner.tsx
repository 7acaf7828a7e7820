/*
 * Shows the strip that tells whose chart is being watched, with a button to leave and, where the
 * watch can load it, one to switch the range. What it says comes from the watch it is given, while
 * the current range and the progress of a switch come from the store. Whether the watch is
 * revealed decides the heading and the note.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import {
  exitContestWatch,
  switchContestWatchRange,
  useContestWatchStore,
  type ContestWatch,
} from './useContestWatchStore.ts'

const SEPARATOR = ' · '

/** Whose chart this is, and of when. */
export function ContestWatchBanner({ watch }: { watch: ContestWatch }) {
  const { t } = useI18n()
  const { range, rangeSwitching } = useContestWatchStore()
  const { playerName, title, realDisplayCode, revealed, updatedAtLabel } = watch
  const text = (name: string, values?: Record<string, string>) => t(`contestUi.watch.${name}`, values)
  // Missing facts are dropped before joining, so no separator stands alone. The time of the update
  // is told only while the watch is not revealed.
  const facts = [
    playerName,
    title,
    realDisplayCode,
    !revealed && updatedAtLabel ? text('updatedAt', { time: updatedAtLabel }) : '',
  ]
  // An empty legend renders no paragraph at all.
  const legend = legendOf(watch, t)
  return (
    <section className="contest-watch__banner" aria-label={text('bannerAria')}>
      <div>
        <strong>{text(revealed ? 'bannerRevealed' : 'bannerMasked')}</strong>
        <span>{facts.filter(Boolean).join(SEPARATOR)}</span>
        {watch.loadToday && (
          <Button size="xs" variant="ghost" loading={rangeSwitching} onClick={() => void switchContestWatchRange()}>
            {text(range === 'today' ? 'showSnapshot' : 'showToday')}
          </Button>
        )}
        <Button size="xs" onClick={() => exitContestWatch({ backToHub: true })}>
          {text('exit')}
        </Button>
      </div>
      <p>{text(revealed ? 'revealedNote' : 'maskedNote')}</p>
      {legend && <p>{legend}</p>}
    </section>
  )
}

/**
 * Lists the indicators and scripts of the watch, and how many drawings were dropped. Parts with
 * nothing to tell become empty strings, which the filter removes.
 */
function legendOf(
  { indicatorNames, scriptNames, omittedScriptNames, droppedDrawings }: ContestWatch,
  t: Translate,
): string {
  const list = (label: string, names: readonly string[]) =>
    names.length > 0
      ? t('contestUi.watch.legendList', { label: t(label), items: names.join(t('contestUi.watch.legendSeparator')) })
      : ''
  // Omitted scripts join the same list after the others, each worded as present by name only.
  const omitted = omittedScriptNames.map((name) => t('contestUi.watch.legendScriptNameOnly', { name }))
  return [
    list('contestUi.watch.legendIndicators', indicatorNames),
    list('contestUi.watch.legendScripts', [...scriptNames, ...omitted]),
    droppedDrawings > 0 ? t('contestUi.watch.legendDrawingsDropped', { count: droppedDrawings }) : '',
  ]
    .filter(Boolean)
    .join(SEPARATOR)
}
