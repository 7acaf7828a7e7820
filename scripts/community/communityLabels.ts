/*
 * Turns community data into words, dates and numbers in the user's language. The locale is looked
 * up at each call, so a result should be made while rendering and not be kept across a change of
 * language.
 */
import { getLocale, t } from '#app/i18n/i18n.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { CommunityPerson } from '#packages/core/wire/community.ts'

/**
 * Younger than this is told as an age. At exactly seven days the date takes over.
 */
const DAYS_TOLD_AS_AGE = 7

/**
 * Holds keys and not texts, because a text translated while the module loads would stay in the
 * language of that moment.
 */
export const LICENSE_LABEL_KEYS = {
  'study-only': 'accountUi.community.license.studyOnly',
  attribution: 'accountUi.community.license.attribution',
  'free-use': 'accountUi.community.license.freeUse',
}

/** Any kind but "indicator" takes the strategy's words. */
export function communityKindLabels(kind: string) {
  const set = kind === 'indicator' ? 'indicator' : 'strategy'
  const label = (name: string) => t(`accountUi.community.labels.${set}.${name}`)
  return {
    action: label('action'),
    compactAction: label('compactAction'),
    done: label('done'),
    loading: label('loading'),
    introTitle: label('introTitle'),
    introDesc: label('introDesc'),
    closedSourceTitle: label('closedSourceTitle'),
    kindLabel: t(`accountUi.community.kind.${set}`),
  }
}

export function formatCommunityRelativeTime(timeMs: number | undefined): string {
  // A time of 0 counts as missing too.
  if (!timeMs) return ''
  const ageMs = Date.now() - timeMs
  // The service's clock may be a little ahead of this one.
  if (ageMs <= -MINUTE_MS || ageMs >= DAYS_TOLD_AS_AGE * DAY_MS) return formatCommunityDate(timeMs)
  // Also takes times less than a minute ahead: 30 seconds in the future gives an age of -30000 and
  // reads as just now.
  if (ageMs < MINUTE_MS) return t('accountUi.community.time.justNow')
  if (ageMs < HOUR_MS) return t('accountUi.community.time.minutesAgoSpaced', { n: Math.floor(ageMs / MINUTE_MS) })
  // Rounded down, so 119 minutes are told as 1 hour.
  if (ageMs < DAY_MS) return t('accountUi.community.time.hoursAgoSpaced', { n: Math.floor(ageMs / HOUR_MS) })
  return t('accountUi.community.time.daysAgoSpaced', { n: Math.floor(ageMs / DAY_MS) })
}

/**
 * The extra options come last and can add to the date or override its parts, as the comments do to
 * show hours and minutes.
 */
export function formatCommunityDate(time: number | string, extra?: Intl.DateTimeFormatOptions): string {
  return new Date(time).toLocaleString(getLocale(), { year: 'numeric', month: 'short', day: 'numeric', ...extra })
}

export function formatCount(count: number): string {
  return count.toLocaleString(getLocale())
}

/** Empty for a person without any name. */
export function nameOf({ name, username }: CommunityPerson): string {
  return name || username
}
