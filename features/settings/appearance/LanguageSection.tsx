/*
 * Lets the user follow the system language or pick one from tiles. Both choices go to the locale
 * store, and the hooks bring the new locale and preference back into the section.
 */
import { localeStore } from '#app/i18n/i18n.ts'
import { LOCALE_LANGUAGE_TAGS, SUPPORTED_LOCALES } from '#app/i18n/locale.ts'
import { useI18n, useLocaleStore } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { SettingItem } from '#app/kit/settings/SettingItem.tsx'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import { OptionTiles } from './OptionTiles.tsx'

/**
 * The same component under a second name, so a change to the section shows wherever either name is
 * used.
 */
export const LanguageTab = LanguageSection

export function LanguageSection() {
  // This is the locale in use, so its tile stays marked while the system is followed and the tiles
  // are disabled.
  const { t, locale } = useI18n()
  const followSystem = useLocaleStore((state) => state.preference.followSystem)
  // The setters are taken without a subscription, as the two hooks above already bring the renders
  // that are needed.
  const { setFollowSystem, setLocale } = localeStore.getState()
  // The lang attribute on a tile's name tells a screen reader which language to pronounce it in,
  // since it may differ from the page's.
  return (
    <SettingsSection title={t('settings.language.title')} scope={t('settings.scope.device')} settingKey="language">
      <SettingItem label={t('settings.language.followSystem')} description={t('settings.language.followSystemDesc')}>
        <Switch
          aria-label={t('settings.language.followSystemAria')}
          checked={followSystem}
          onChange={(event) => void setFollowSystem(event.target.checked)}
        />
      </SettingItem>
      <SettingItem label={t('settings.language.displayLanguage')} layout="stacked">
        <OptionTiles
          label={t('settings.language.displayLanguageAria')}
          values={SUPPORTED_LOCALES}
          value={locale}
          disabled={followSystem}
          onChange={(chosen) => void setLocale(chosen)}
        >
          {(option) => (
            <>
              <span className="option-tiles__name">
                <span lang={LOCALE_LANGUAGE_TAGS[option]}>{t(`settings.language.options.${option}.name`)}</span>
                {option === locale && <Badge tone="accent">{t('settings.language.current')}</Badge>}
              </span>
              <span className="ks-setting-note">{t(`settings.language.options.${option}.region`)}</span>
            </>
          )}
        </OptionTiles>
      </SettingItem>
      <p className="ks-setting-note">{t('settings.language.footnote')}</p>
    </SettingsSection>
  )
}
