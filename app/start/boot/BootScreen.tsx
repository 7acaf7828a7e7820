// What the page shows while it has no surface.
import { useEffect, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useI18n, useLocaleStore } from '#app/i18n/useI18n.ts'
import { RecoveryScreen } from '#app/kit/errors/RecoveryScreen.tsx'
import { beginWorkspaceLoad } from '#state/lifecycle/startWorkspace.ts'
import { leaveUnasked } from '#services/updates/unsavedContentRegistry.ts'
import './BootScreen.css'

const SKELETON_FADE_MS = 200

export function BootScreen() {
  const { t } = useI18n()
  const hasTexts = useLocaleStore((state) => state.catalogReady)
  return (
    <div className="boot-screen" role="status">
      {hasTexts ? t('common.loading') : <span className="auth-boot-dot" aria-hidden />}
    </div>
  )
}

/** A toast has told the cause. */
export function WorkspaceLoadFailure() {
  const [error] = useState(() => new Error('The stored workspace could not be loaded.'))
  useEffect(removeSkeleton, [])
  return <RecoveryScreen error={error} onRetry={beginWorkspaceLoad} />
}

/** Stands in for a recovery screen that failed itself, so it uses no hook and nothing of the kit. */
export function LastResort() {
  return (
    <div className="boot-screen">
      <button onClick={() => leaveUnasked(() => location.reload())}>{t('platformUi.lazyLoad.reload')}</button>
    </div>
  )
}

/** Fades out the skeleton of `index.html`, which lies above everything. */
export function removeSkeleton(): void {
  const skeleton = document.getElementById('app-skeleton')
  if (!skeleton) return
  Object.assign(skeleton.style, { opacity: '0', transition: `opacity ${SKELETON_FADE_MS}ms ease` })
  setTimeout(() => skeleton.remove(), SKELETON_FADE_MS)
}
