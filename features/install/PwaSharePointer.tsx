/*
 * A small card with an arrow is drawn over the page, and its place and wording follow from where
 * this browser has its share button. It keeps no state of its own: the close button and the
 * phone's back action both call `onClose`, and the parent then removes it.
 */
import { createPortal } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { CloseIcon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { usePhoneBackClose } from '#app/platform/back/useOverlayBackClose.ts'
import { agentOfPage, shareButtonPlaceOf } from '#app/platform/device/browserEnv.ts'
import './install.css'

/**
 * The keys must match what `shareButtonPlaceOf` can return, since the placement is used as an
 * index without a fallback.
 */
const SHARE_TEXT_KEYS = {
  'top-right': 'miscUi.mobile.pwaPointerShareIpad',
  'bottom-right': 'miscUi.mobile.pwaPointerShareIos26',
  'bottom-center': 'miscUi.mobile.pwaPointerShare',
}

/** Points at the button with which Safari adds a page to the home screen. */
export function PwaSharePointer({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  const placement = shareButtonPlaceOf(agentOfPage())
  usePhoneBackClose(true, onClose)
  // Rendering into the body keeps clipping and stacking of the parent's elements from affecting
  // the pointer. React events still bubble to the React parent.
  return createPortal(
    <div role="note" className="share-pointer" data-placement={placement}>
      <div className="share-pointer__card">
        <strong>{t('miscUi.mobile.pwaTitle')}</strong>
        <ol>
          <li>{t(SHARE_TEXT_KEYS[placement])}</li>
          <li>{t('miscUi.mobile.pwaPointerAdd')}</li>
        </ol>
        {placement !== 'top-right' && <p>{t('miscUi.mobile.pwaPointerHint')}</p>}
        <IconButton icon={<CloseIcon />} aria-label={t('common.close')} onClick={onClose} />
      </div>
      <svg width="28" height="36" viewBox="0 0 28 36" aria-hidden>
        <path
          d="M14 3v29M4 22l10 10 10-10"
          fill="none"
          stroke="currentColor"
          strokeWidth="3"
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      </svg>
    </div>,
    document.body,
  )
}
