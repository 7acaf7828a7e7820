import { useI18n } from '#app/i18n/useI18n.ts'
import { Dialog, DialogPortal, type DialogProps } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import {
  DialogBody,
  DialogCloseButton,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#app/kit/dialog/dialogParts.tsx'
import './community.css'

export function CommunityQrDialog({ address, ...dialog }: Omit<DialogProps, 'children'> & { address: string }) {
  const { t } = useI18n()
  return (
    <Dialog {...dialog}>
      <DialogPortal>
        <DialogContent size="sm">
          <DialogHeader>
            <DialogTitle>{t('shellUi.communityQr.title')}</DialogTitle>
            <DialogCloseButton />
          </DialogHeader>
          <DialogDescription>{t('shellUi.communityQr.subtitle')}</DialogDescription>
          <DialogBody>
            <QrFigure
              address={address}
              alt={t('shellUi.communityQr.imageAlt')}
              label={t('shellUi.communityQr.cardLabel')}
              hint={t('shellUi.communityQr.cardHint')}
            />
          </DialogBody>
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}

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
