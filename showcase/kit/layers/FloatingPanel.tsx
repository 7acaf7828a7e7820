/*
 * A small dialog that can be dragged by its heading, with a market list for the keyboard and a
 * button that counts down. Three hooks do the work, and the markup just spreads or passes on what
 * they return. Choosing a market closes the panel through the same callback that the panel hook
 * receives.
 */
import { Button } from '#app/kit/button/Button.tsx'
import { useKeyboardNav } from '#app/kit/interaction/useKeyboardNav.ts'
import { useFloatingPanel } from '#app/kit/interaction/usePanelDrag.ts'
import { useResendCountdown } from '#app/kit/interaction/useResendCountdown.ts'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { useWords } from '#showcase/kit/useWords.ts'

export function FloatingPanel({ onClose }: { onClose: () => void }) {
  const words = useWords()
  const markets = [words.stocks, words.crypto, words.futures]
  // The first argument can stay true because LateScreens mounts this component only while it is
  // open.
  const { panelRef, dragStyle, handleDragStart } = useFloatingPanel(true, onClose, {
    initialPlacement: 'viewport-center',
  })
  // The count must match the items drawn below, which ask for their props with the indexes 0 to 2.
  const list = useKeyboardNav({ itemCount: markets.length, onSelect: onClose })
  // While `remaining` is above 0 the button is disabled and shows the number, such as `7 s`. At 0
  // it can be pressed to start again.
  const { remaining, start } = useResendCountdown(10)
  return (
    <div
      ref={panelRef}
      role="dialog"
      aria-label="Floating panel"
      className="ks-popover kit-stack kit-floating"
      style={dragStyle}
    >
      <h3 onPointerDown={handleDragStart}>{words.watchlist}</h3>
      <div aria-label={words.watchlist} {...list.getContainerProps()}>
        {markets.map((market, index) => (
          <MenuItem key={market} label={market} {...list.getItemProps(index)} />
        ))}
      </div>
      <Button disabled={remaining > 0} onClick={start}>
        {remaining > 0 ? `${remaining} s` : 'Send code'}
      </Button>
    </div>
  )
}
