/*
 * Lists the ways to reach the vendor: the chat group's QR code where there is an address for it,
 * and below it the site and the email.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { SettingItem } from '#app/kit/settings/SettingItem.tsx'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import { SHOW_COMMUNITY_TAB, SUPPORT_CONTACT } from '#features/account/affiliate.ts'
import { QrFigure } from './CommunityQrDialog.tsx'
import { useActiveCommunityQr } from './useActiveCommunityQr.ts'

export function CommunityTab() {
  const { t } = useI18n()
  // With the flag off, the hook sends no request and returns its default. With it on, the address
  // is refreshed for as long as the tab is mounted, since `keepsFresh` defaults to true.
  const address = useActiveCommunityQr(SHOW_COMMUNITY_TAB)
  return (
    <>
      {address && (
        <SettingsSection
          title={t('configUi.account.officialGroup')}
          description={t('configUi.account.officialGroupDesc')}
        >
          <QrFigure
            address={address}
            alt={t('configUi.account.officialGroupQrAlt')}
            label={t('configUi.account.officialGroup')}
            hint={t('configUi.account.scanToJoin')}
          />
        </SettingsSection>
      )}
      <SettingsSection title={t('configUi.account.contactUs')} description={t('configUi.account.nobodyToContact')}>
        <SettingItem label={t('configUi.account.contactSite')}>{SUPPORT_CONTACT.site}</SettingItem>
        <SettingItem label={t('configUi.account.contactEmail')}>{SUPPORT_CONTACT.email}</SettingItem>
      </SettingsSection>
    </>
  )
}
