/*
 * Lists the mentions on offer as a listbox above the composer. It keeps no state: options and
 * active row come from the menu model, and pointing, picking and closing are reported back to it.
 */
import { AlarmClock, FileCode } from 'lucide-react'
import type { RefObject } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import type { MentionMenuModel } from './useComposerMentions.ts'

/**
 * An instrument has no entry of its own, so its row goes without an icon and shows the option's
 * `detail` where the others name their kind.
 */
const KINDS = {
  instrument: undefined,
  script: { icon: FileCode, textKey: 'chartAgent.composerBar.mentionScript' },
  alert: { icon: AlarmClock, textKey: 'chartAgent.composerBar.mentionAlert' },
}

interface MentionMenuProps {
  anchorRef: RefObject<HTMLElement | null>
  menu: MentionMenuModel
}

/** The focus stays in the composer, which also handles the keys. */
export function MentionMenu({ anchorRef, menu }: MentionMenuProps) {
  const { t } = useI18n()
  // `active` is an index into `options`, and row ids are built from the same index: with a
  // `listId` of `m`, row 2 is `m-2`.
  const { listId, options, active, onPoint, onPick, onClose } = menu
  // Preventing the default of `mousedown` keeps a click from taking the focus out of the composer,
  // and a `tabIndex` of -1 keeps the rows out of the Tab order.
  return (
    <DropdownPortal
      anchorRef={anchorRef}
      isOpen
      onClose={onClose}
      role="listbox"
      ariaLabel={t('chartAgent.composerBar.mentionAria')}
      className="ks-menu"
      placement="top-start"
    >
      <div id={listId}>
        {options.map((option, index) => {
          const kind = KINDS[option.mention.kind]
          return (
            <MenuItem
              key={option.key}
              id={`${listId}-${index}`}
              role="option"
              tabIndex={-1}
              aria-selected={index === active}
              icon={kind && <Icon icon={kind.icon} />}
              label={option.mention.name}
              trailing={kind ? t(kind.textKey) : option.detail}
              onMouseDown={(event) => event.preventDefault()}
              // A row that appears under a resting mouse is not chosen.
              onMouseMove={() => onPoint(option)}
              onClick={() => onPick(option)}
            />
          )
        })}
      </div>
    </DropdownPortal>
  )
}
