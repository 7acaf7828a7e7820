/*
 * Shows a mixed menu, a popover with fields and a very long menu, all built on Dropdown. Its
 * render function hands down the closing function, and an item closes the menu only if it has been
 * given it. The chart menu, the popover and the tick item are exported, as dialogs, sheets and the
 * layer test use them too.
 */
import { Check, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { Row, Section } from '#showcase/kit/layout.tsx'
import { useWords } from '#showcase/kit/useWords.ts'
import { Dropdown } from './Dropdown.tsx'

/**
 * The labels run from SH 600000 to SH 600499.
 */
const LONG_MENU_ITEMS = 500

export function Menus() {
  return (
    <Section title="Menus">
      <Row>
        <ChartMenu />
        <RangePopover />
        <Dropdown label="500 items">
          {(close) =>
            Array.from({ length: LONG_MENU_ITEMS }, (_, index) => (
              <MenuItem key={index} label={`SH ${600_000 + index}`} onClick={close} />
            ))
          }
        </Dropdown>
      </Row>
    </Section>
  )
}

/**
 * The tick items are not given `close`, so several can be switched in one visit. The submenu
 * passes it on to its groups, and the magnet item is disabled.
 */
export function ChartMenu() {
  const words = useWords()
  return (
    <Dropdown label="Menu">
      {(close) => (
        <>
          <Tooltip content={words.nameHint} placement="left">
            <TickItem label={words.grid} />
          </Tooltip>
          <TickItem label={words.average} />
          <MenuItem label={words.magnet} disabled />
          <MenuSeparator />
          <GroupSubmenu onChoose={close} />
          <MenuItem label={words.fullScreen} trailing="F11" onClick={close} />
          <MenuItem label={words.delayed} description={words.behind} onClick={close} />
          <MenuSeparator />
          <MenuItem label={words.removeAlert} danger onClick={close} />
        </>
      )}
    </Dropdown>
  )
}

/**
 * Ignores the closing function, because there is nothing to choose here, just fields to fill in.
 * With the role `dialog`, Dropdown gives it the popover class instead of the menu class.
 */
export function RangePopover() {
  const words = useWords()
  return (
    <Dropdown label="Popover" role="dialog">
      {() => (
        <>
          <Input label={words.period} defaultValue="20" />
          <Input label={words.note} />
        </>
      )}
    </Dropdown>
  )
}

/**
 * Spreads whatever it receives, so props added by a wrapper such as Tooltip reach the menu item.
 * The role, checked state, trailing icon and click handler come after the spread and win over
 * props of the same name.
 */
export function TickItem(props: { label: string }) {
  // The tick lives in the item itself, so it starts as checked again whenever the item is mounted
  // anew.
  const [isChecked, setChecked] = useState(true)
  return (
    <MenuItem
      {...props}
      role="menuitemcheckbox"
      aria-checked={isChecked}
      trailing={isChecked && <Icon icon={Check} size="sm" />}
      onClick={() => setChecked(!isChecked)}
    />
  )
}

/**
 * A menu item that is also the button of a second dropdown, placed to its right. Choosing a group
 * calls `onChoose`, which closes the outer menu. The submenu is rendered inside that menu, so it
 * goes when the menu's content is unmounted.
 */
function GroupSubmenu({ onChoose }: { onChoose: () => void }) {
  const words = useWords()
  const { button, dropdown } = useDropdown()
  return (
    <>
      <MenuItem
        {...button}
        label={words.moveToGroup}
        aria-haspopup="menu"
        trailing={<Icon icon={ChevronRight} size="sm" />}
      />
      <DropdownPortal
        {...dropdown}
        placement="right-start"
        offsetPx={8}
        crossOffsetPx={-5}
        className="ks-menu"
        ariaLabel={words.moveToGroup}
        autoFocus
      >
        {[words.stocks, words.crypto, words.futures].map((group) => (
          <MenuItem key={group} label={group} onClick={onChoose} />
        ))}
      </DropdownPortal>
    </>
  )
}
