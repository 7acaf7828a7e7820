/*
 * Lets the user set the candidate limit and default timeframe of the daily review, and whether
 * watch items are carried over. Each control shows the preference held in the review store and
 * writes a change through `review()`. The tab has no state of its own, so a control moves only
 * once the store has changed.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { SettingItem } from '#app/kit/settings/SettingItem.tsx'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import { review } from '#features/review/window/reviewDay.ts'
import { CANDIDATE_LIMITS, type ReviewPreferences } from '#packages/core/review/records/ReviewPreferences.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

/**
 * The values are stored as they stand, so each must be a valid `defaultTimeframe`. The cast in
 * `onChange` would hide one that is not.
 */
const TIMEFRAMES = [
  { value: '15m', labelKey: 'settings.review.tf15m' },
  { value: '30m', labelKey: 'settings.review.tf30m' },
  { value: '1h', labelKey: 'settings.review.tf60m' },
  { value: '1d', labelKey: 'settings.review.tf1d' },
] as const

/** How the user likes the daily review. */
export function ReviewTab() {
  const { t } = useI18n()
  // The selector returns the stored object itself and the fields are taken out afterwards. An
  // object built inside the selector would be a new value on each read.
  const { candidateLimit, defaultTimeframe, carryWatchItems } = useReviewWorkspaceStore((state) => state.preferences)
  // A select gives its value as text, so the limit is turned back into a number before it is
  // stored. Each control passes only its own field, and the reset acts at the click.
  return (
    <SettingsSection title={t('settings.review.workflow')} settingKey="review-workflow">
      <SettingItem label={t('settings.review.candidateLimit')} description={t('settings.review.candidateLimitDesc')}>
        <Select
          aria-label={t('settings.review.candidateLimit')}
          options={CANDIDATE_LIMITS.map((value) => ({
            value,
            label: t('settings.review.candidateCount', { count: value }),
          }))}
          value={candidateLimit}
          onChange={({ target }) =>
            review().updatePreferences({ candidateLimit: Number(target.value) as ReviewPreferences['candidateLimit'] })
          }
        />
      </SettingItem>
      <SettingItem
        label={t('settings.review.defaultTimeframe')}
        description={t('settings.review.defaultTimeframeDesc')}
      >
        <Select
          aria-label={t('settings.review.defaultTimeframe')}
          options={TIMEFRAMES.map(({ value, labelKey }) => ({ value, label: t(labelKey) }))}
          value={defaultTimeframe}
          onChange={({ target }) =>
            review().updatePreferences({ defaultTimeframe: target.value as ReviewPreferences['defaultTimeframe'] })
          }
        />
      </SettingItem>
      <SettingItem
        label={t('settings.review.carryWatch')}
        description={t('settings.review.carryWatchDesc')}
        settingKey="review-behavior"
      >
        <Switch
          aria-label={t('settings.review.carryWatch')}
          checked={carryWatchItems}
          onChange={({ target }) => review().updatePreferences({ carryWatchItems: target.checked })}
        />
      </SettingItem>
      <div>
        <Button onClick={() => review().resetPreferences()}>{t('settings.review.reset')}</Button>
      </div>
    </SettingsSection>
  )
}
