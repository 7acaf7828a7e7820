/*
 * Shows a player's honours: the badges held, those earned recently, and the one that is nearest to
 * its next level. All of it is derived from the `honors` prop on each render, and only the recent
 * keys come from the notice store. One switch swaps the short row of badges for a list with
 * details, where each entry has a switch of its own for its periods. Another player's wall
 * disappears when it has nothing to show, the user's own stays with a note.
 */
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import type { HonorRecord } from '#packages/core/wire/drillHub.ts'
import { HubSection } from '#features/training-hub/hub/HubSection.tsx'
import { isHonorObtained } from '#features/training-hub/model/honors.ts'
import { HonorBadge } from './badges.tsx'
import { useHonorNoticeStore } from './honorNotices.ts'
import {
  formatHonorPeriodLabel,
  honorDescription,
  honorName,
  honorProgressText,
  honorStatusLines,
} from './honorTexts.ts'

/**
 * Limits the closed wall only. The heading counts all that are held, and the open list shows them
 * all.
 */
const SHOWN_HONORS = 4
const SHOWN_PERIODS = 3
/** What is furthest is the next to be earned. */
const SHOWN_PROGRESS = 1

/**
 * The order of `honors` matters: the first ones held make up the closed wall.
 */
interface HonorWallProps {
  honors: readonly HonorRecord[]
  /** The user's own. It also shows while it is empty. */
  self: boolean
}

export function HonorWall({ honors, self }: HonorWallProps) {
  const { t } = useI18n()
  const recentKeys = useHonorNoticeStore((store) => store.recentHonorKeys)
  const [isOpen, setOpen] = useState(false)
  const text = (name: string, values?: Record<string, string | number>) => t(`drillHonorUi.wall.${name}`, values)
  const held = honors.filter(isHonorObtained)
  // An honour that is already held can appear here too, if it has a next level. `filter` makes a
  // new array, so sorting leaves the prop as it was, and the `!` are sound because the honours
  // without a share are gone by then. Of equal shares the earlier honour wins, as the sort is
  // stable.
  const progress = honors
    .filter((honor) => shareOf(honor) !== null)
    .sort((a, b) => shareOf(b)! - shareOf(a)!)
    .slice(0, SHOWN_PROGRESS)
  if (!self && held.length + progress.length === 0) return null
  // The store's keys concern the user, so they are not matched against another player's honours.
  const recent = self ? held.filter(({ key }) => recentKeys.includes(key)) : []
  return (
    <HubSection
      title={text('title')}
      qualifier={held.length || undefined}
      action={
        held.length > 0 && (
          <Button size="xs" variant="ghost" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
            {isOpen ? text('collapse') : text('all')}
          </Button>
        )
      }
    >
      {held.length === 0 && <p className="hub-note">{text('empty')}</p>}
      {!isOpen && (
        <ul className="honor-wall">
          {held.slice(0, SHOWN_HONORS).map((honor) => (
            <li key={honor.key}>
              <HonorBadge badge={honor} />
            </li>
          ))}
        </ul>
      )}
      {recent.length > 0 && (
        <p className="hub-note">
          {text('recent', { names: recent.map(({ key }) => honorName(key, t)).join(text('recentSep')) })}
        </p>
      )}
      {isOpen && (
        <ol className="honor-details" aria-label={text('detailsAria')}>
          {held.map((honor) => (
            <HonorDetail key={honor.key} honor={honor} />
          ))}
        </ol>
      )}
      {progress.map((honor) => (
        <HonorProgressRow key={honor.key} honor={honor} />
      ))}
    </HubSection>
  )
}

/** How far an honour is from its next level. Null for one without, or at its top. */
function shareOf({ progress }: HonorRecord): number | null {
  // A value of 3 with the next level at 10 gives 0.3, and 12 of 10 is capped at 1 so that the bar
  // can't outgrow its frame. A missing or zero `next` gives null, which also avoids dividing by
  // zero.
  return progress?.next ? Math.min(1, progress.value / progress.next) : null
}

function HonorProgressRow({ honor }: { honor: HonorRecord }) {
  const { t } = useI18n()
  // Without a next level, the bar would be full and its maximum equal to its value. The wall
  // passes only honours that have one.
  const { value = 0, next } = honor.progress ?? {}
  const label = honorProgressText(honor, t)
  return (
    <div className="honor-progress" data-honor={honor.key}>
      <span>{label}</span>
      <span
        role="progressbar"
        className="ks-progress"
        aria-label={label}
        aria-valuemin={0}
        aria-valuemax={next ?? value}
        aria-valuenow={value}
      >
        <span style={{ width: `${100 * (shareOf(honor) ?? 1)}%` }} />
      </span>
    </div>
  )
}

/**
 * Each entry keeps its own open state. Closing the wall unmounts the entries, so they start closed
 * again next time.
 */
function HonorDetail({ honor }: { honor: HonorRecord }) {
  const { t } = useI18n()
  const [isOpen, setOpen] = useState(false)
  const { key, periods } = honor
  const text = (name: string, values?: Record<string, number>) => t(`drillHonorUi.wall.${name}`, values)
  // A day can bring the same honour more than once.
  const isByDay = periods[0]?.period === 'day'
  // With five periods, three are listed and the button names all five until it is pressed. A
  // single period gets no list at all.
  const shown = isOpen ? periods : periods.slice(0, SHOWN_PERIODS)
  return (
    <li data-honor={key}>
      <HonorBadge badge={honor} tooltip={false} />
      {[honorDescription(key, t), ...honorStatusLines(honor, t)].map((line) => (
        <p key={line}>{line}</p>
      ))}
      {shown.length > 1 && (
        <ul>
          {shown.map((period) => (
            <li key={`${period.period}:${period.periodKey}`}>
              {formatHonorPeriodLabel(key, period, t, honor.leagueTier)}
            </li>
          ))}
        </ul>
      )}
      {periods.length > SHOWN_PERIODS && (
        <Button size="xs" variant="ghost" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {isOpen ? text('periodsLess') : text(isByDay ? 'periodsMoreDays' : 'periodsMore', { count: periods.length })}
        </Button>
      )}
    </li>
  )
}
