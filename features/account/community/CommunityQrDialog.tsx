/*
 * Shows the chat group's QR code in a small titled dialog, and supplies the captioned figure that
 * the community tab uses too.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import type { DialogProps } from '#app/kit/dialog/Dialog.tsx'
import { DialogBody } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import './community.css'

/**
 * The dialog props are spread first, so the size and the texts set here win over a caller's.
 */
export function CommunityQrDialog({ address, ...dialog }: Omit<DialogProps, 'children'> & { address: string }) {
  const { t } = useI18n()
  return (
    <TitledDialog
      {...dialog}
      size="sm"
      title={t('shellUi.communityQr.title')}
      description={t('shellUi.communityQr.subtitle')}
    >
      <DialogBody>
        <QrFigure
          address={address}
          alt={t('shellUi.communityQr.imageAlt')}
          label={t('shellUi.communityQr.cardLabel')}
          hint={t('shellUi.communityQr.cardHint')}
        />
      </DialogBody>
    </TitledDialog>
  )
}

/**
 * Expects an address that is not empty; both users check that before they render it.
 */
export function QrFigure({ address, alt, label, hint }: Record<'address' | 'alt' | 'label' | 'hint', string>) {
  return (
    <figure className="community-qr">
      <img src={address} alt={alt} width={160} height={160} />
      <figcaption>
        {label}
        <p>{hint}</p>
      </figcaption>
    </figure>
  )
}
