/*
 * Looks up a zone's translation key in a table that is built once when the module loads, and
 * translates it on each call. The edition decides whether Tokyo, Seoul, Kolkata and Taipei are in
 * the table.
 */
import { t } from '#app/i18n/i18n.ts'
import { byEdition } from '#packages/core/markets/edition.ts'

const LABEL_KEYS = new Map<string, string>(
  Object.entries({
    'Asia/Shanghai': 'platformUi.timezone.beijing',
    'Asia/Hong_Kong': 'platformUi.timezone.hongKong',
    'America/New_York': 'platformUi.timezone.newYork',
    ...byEdition<Record<string, string>>({
      cn: {},
      global: {
        'Asia/Tokyo': 'platformUi.timezone.tokyo',
        'Asia/Seoul': 'platformUi.timezone.seoul',
        'Asia/Kolkata': 'platformUi.timezone.kolkata',
        'Asia/Taipei': 'platformUi.timezone.taipei',
      },
    }),
  }),
)

/** A zone without a name of ours is labelled with its id. */
export function timeZoneLabel(zone: string): string {
  // Under `cn`, 'Asia/Tokyo' finds no key and is shown as 'Asia/Tokyo'.
  const key = LABEL_KEYS.get(zone)
  return key ? t(key) : zone
}
