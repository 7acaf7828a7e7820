/*
 * Captures a new key or wheel binding for one action and draws bindings as key caps. What is
 * pressed or turned becomes a candidate, which is checked and shown with any issue; nothing is
 * stored until Enter or the button confirms it. Escape and Cancel leave through the same `onDone`
 * without storing. The caller then has to unmount the editor, since its window listeners stay
 * until that happens.
 */
import { Fragment, useEffect, useEffectEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { KeyCap } from '#app/kit/button/KeyCap.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { shortcutFromKeyEvent, wheelShortcutFromEvent } from '#state/shortcuts/bindings.ts'
import { formatShortcutForDisplay, splitShortcutKeys } from '#state/shortcuts/shortcutHelp.ts'
import { shortcutBindingIssue } from '#state/shortcuts/shortcutPolicy.ts'
import { DEFAULT_SHORTCUT_BINDINGS, type ShortcutId } from '#packages/core/shortcuts/shortcutTable.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { assignShortcut } from './shortcutRows.ts'

/** While it is mounted it takes every key and every turn of the wheel from the rest of the page. */
export function ShortcutEditor({ id, onDone }: { id: ShortcutId; onDone: () => void }) {
  const { t } = useI18n()
  const custom = useAppStore((state) => state.customShortcuts)
  const [candidate, setCandidate] = useState<string>()
  // An action may always have its default back, even from another action.
  const issue =
    candidate && shortcutBindingIssue(id, candidate, candidate === DEFAULT_SHORTCUT_BINDINGS[id] ? {} : custom)

  function confirm(binding: string): void {
    // The button is disabled while there is an issue, but Enter arrives here all the same, so the
    // check must stay.
    if (issue) return void notify.warning(issue)
    assignShortcut(id, binding)
    onDone()
  }

  // An effect event sees the latest candidate and issue, although the listeners are registered
  // once, on mount.
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    // Comes first so that Enter does not also press the focused button, and Tab does not move the
    // focus.
    swallow(event)
    if (event.key === 'Escape' && !isComposingKeyEvent(event)) return onDone()
    const pressed = shortcutFromKeyEvent(event)
    // Without a candidate Enter itself becomes one, and a second Enter confirms it. Once there is
    // a candidate, a plain Enter can only confirm.
    if (pressed === 'Enter' && candidate) confirm(candidate)
    else if (pressed) setCandidate(pressed)
  })
  useEffect(() => {
    const onWheel = (event: WheelEvent) => {
      const turned = wheelShortcutFromEvent(event)
      if (!turned) return
      swallow(event)
      // React may render a turn of the wheel later than the Enter that follows it and confirms what was turned.
      flushSync(() => setCandidate(turned))
    }
    // Capturing on the window comes before handlers further down the tree. `passive: false` is
    // needed because browsers may treat wheel listeners on the window as passive, and
    // `preventDefault` would then do nothing.
    return releaseAll(
      listen(window, 'keydown', (event) => onKey(event), { capture: true }),
      listen(window, 'wheel', onWheel, { capture: true, passive: false }),
    )
  }, [])

  return (
    <div className="shortcut-editor" aria-live="polite">
      <div className="shortcut-editor__prompt">
        {t(candidate ? 'settings.shortcuts.newShortcut' : 'settings.shortcuts.pressKeys')}
        <p className="ks-setting-note">
          {t(candidate ? 'settings.shortcuts.pressEnter' : 'settings.shortcuts.wheelHint')}
        </p>
      </div>
      {candidate && <KeyCaps binding={candidate} isCustom />}
      <Button size="sm" onClick={onDone}>
        {t('common.cancel')}
      </Button>
      {candidate && (
        <Button size="sm" variant="primary" disabled={Boolean(issue)} onClick={() => confirm(candidate)}>
          {t('common.confirm')}
        </Button>
      )}
      {issue && (
        <ErrorLine>
          {t('settings.shortcuts.issuePrefix', { shortcut: formatShortcutForDisplay(candidate), issue })}
        </ErrorLine>
      )}
    </div>
  )
}

export function KeyCaps({ binding, isCustom }: { binding: string; isCustom: boolean }) {
  const { t } = useI18n()
  const keys = splitShortcutKeys(binding)
  return (
    <span className={classNames('key-caps', isCustom && 'key-caps--custom')}>
      {keys.length === 0 && t('settings.shortcuts.unbound')}
      {keys.map((key, index) => (
        <Fragment key={key}>
          {index > 0 && '+'}
          <KeyCap>{key}</KeyCap>
        </Fragment>
      ))}
    </span>
  )
}

function swallow(event: Event): void {
  event.preventDefault()
  // Also holds back listeners on the window itself that were registered later, which
  // `stopPropagation` would let run.
  event.stopImmediatePropagation()
}
