/*
 * The guide is a sheet with a lead sentence and numbered steps, both taken from a table keyed by
 * browser variant. Each table entry is a function of the translator, so texts are built anew on
 * render and follow the language. Outside iOS Safari the sheet also has a button that copies the
 * install address, for opening it in another browser.
 */
import { useState, type ReactNode } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { copyTextToClipboard } from '#app/platform/copyTextToClipboard.ts'
import {
  agentOfPage,
  androidBrandOf,
  shareButtonPlaceOf,
  type PwaInstallVariant,
} from '#app/platform/device/browserEnv.ts'
import './install.css'

/**
 * Steps are nodes and not strings because the Safari ones set the name of the action in bold.
 */
interface Guide {
  lead: string
  steps: ReactNode[]
}

interface PwaInstallGuideProps {
  open: boolean
  variant: PwaInstallVariant
  onClose: () => void
}

/** How to install the page, step by step, in the browser that shows it. */
export function PwaInstallGuide({ open, variant, onClose }: PwaInstallGuideProps) {
  const { t } = useI18n()
  // This turns true only when copying reports success, and stays so until the guide is unmounted.
  // `PwaInstallBar` unmounts it on close, so the next opening starts with the copy label again.
  const [isCopied, setCopied] = useState(false)
  const { lead, steps } = GUIDES[variant](t)
  return (
    <BottomSheet open={open} onClose={onClose} title={t('miscUi.mobile.pwaTitle')}>
      <div className="install-guide" data-variant={variant}>
        <p>{lead}</p>
        <ol>
          {steps.map((step, index) => (
            <li key={index}>{step}</li>
          ))}
        </ol>
        {variant !== 'ios-safari' && (
          <Button
            fullWidth
            variant="secondary"
            onClick={() => void copyTextToClipboard(installAddress()).then((isDone) => isDone && setCopied(true))}
          >
            {t(isCopied ? 'miscUi.mobile.pwaCopied' : 'miscUi.mobile.pwaCopyLink')}
          </Button>
        )}
      </div>
    </BottomSheet>
  )
}

/** The page's own origin: it need not be served with TLS. */
function installAddress(): string {
  // The address names the app's root and not the current route, so what is copied doesn't depend
  // on where the user was.
  return `${location.origin}/app/`
}

/**
 * The `Record` type makes the compiler ask for an entry here when a variant is added. The table
 * may stand below the component because it is read only during render, after the module has been
 * evaluated.
 */
const GUIDES: Record<PwaInstallVariant, (t: Translate) => Guide> = {
  'ios-safari': (t) => ({ lead: t('miscUi.mobile.pwaHeroSub'), steps: safariSteps(t) }),
  'ios-other': (t) => ({
    lead: t('miscUi.mobile.pwaGuideIosOtherSub'),
    steps: [t('miscUi.mobile.pwaGuideIosOpenSafari', { url: installAddress() }), reopenStep(t)],
  }),
  wechat: (t) => ({ lead: t('miscUi.mobile.pwaGuideWechatSub'), steps: otherAppSteps(t) }),
  'in-app': (t) => ({ lead: t('miscUi.mobile.pwaGuideInAppSub'), steps: otherAppSteps(t) }),
  // A recognized brand changes both the lead and the two menu steps. The brand's first letter is
  // capitalized to form its name's key, so `abc` would look up `pwaBrowserAbc`. A new brand
  // therefore needs a text under such a key. Without a brand the general Android texts are used.
  android(t) {
    const brand = androidBrandOf(agentOfPage().userAgent)
    const name = brand && t(`miscUi.mobile.pwaBrowser${brand.charAt(0).toUpperCase()}${brand.slice(1)}`)
    const kind = brand ? 'Brand' : 'Android'
    return {
      lead: name ? t('miscUi.mobile.pwaGuideBrandSub', { browser: name }) : t('miscUi.mobile.pwaHeroSub'),
      steps: [
        t(`miscUi.mobile.pwaGuide${kind}Menu`),
        t(`miscUi.mobile.pwaGuide${kind}Add`),
        t('miscUi.mobile.pwaGuideAndroidFallback', { url: installAddress() }),
      ],
    }
  },
}

/**
 * Where the share button is at the bottom right, one whole sentence describes the step. Other
 * places get a sentence in three parts, so that the action in the middle can be bold.
 */
function safariSteps(t: Translate): ReactNode[] {
  const share =
    shareButtonPlaceOf(agentOfPage()) === 'bottom-right' ? (
      t('miscUi.mobile.pwaPointerShareIos26')
    ) : (
      <>
        {t('miscUi.mobile.pwaIosStepSharePre')} <b>{t('miscUi.mobile.pwaIosStepShareAction')}</b>{' '}
        {t('miscUi.mobile.pwaIosStepSharePost')}
      </>
    )
  const add = (
    <>
      {t('miscUi.mobile.pwaIosStepAddPre')} <b>{t('miscUi.mobile.pwaIosStepAddAction')}</b>
    </>
  )
  return [share, add, t('miscUi.mobile.pwaIosStepTapAdd')]
}

function otherAppSteps(t: Translate): ReactNode[] {
  return [t('miscUi.mobile.pwaGuideWechatMenu'), t('miscUi.mobile.pwaGuideWechatOpen'), reopenStep(t)]
}

/**
 * The names of the tab and the menu entry are passed in from the texts that label them elsewhere,
 * so the instruction follows if those are reworded.
 */
function reopenStep(t: Translate): string {
  return t('miscUi.mobile.pwaGuideReopen', { me: t('shellUi.mobileTabs.me'), add: t('mobileMe.addToHome') })
}
