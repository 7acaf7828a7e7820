/*
 * Shows a sheet with a form and a compact sheet with a long list, both opened by a button that
 * owns the open state. The form sheet contains a button for another form sheet and the
 * confirmation from the dialogs, so that layers can be stacked.
 */
import { useState, type ReactNode } from 'react'
import { Button } from '#app/kit/button/Button.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { BottomSheet, type BottomSheetProps } from '#app/kit/sheet/BottomSheet.tsx'
import { Row, Section } from '#showcase/kit/layout.tsx'
import { useWords } from '#showcase/kit/useWords.ts'
import { AskToDelete } from './Dialogs.tsx'
import { TickItem } from './Menus.tsx'

/**
 * The multiples of 5 from 5 to 100: index 0 gives 5 and index 19 gives 100.
 */
const AVERAGE_PERIODS = Array.from({ length: 20 }, (_, index) => (index + 1) * 5)

export function Sheets() {
  return (
    <Section title="Sheets">
      <Row>
        <FormSheet opener="Sheet" />
        <ListSheet opener="Compact sheet" />
      </Row>
    </Section>
  )
}

/**
 * Contains itself, so sheets can be opened over sheets. As with the nested dialogs, a closed sheet
 * has to leave its children unmounted for the recursion to end.
 */
function FormSheet({ opener }: { opener: string }) {
  const words = useWords()
  return (
    <SheetButton opener={opener} title={words.editAlert} footer={<Button variant="primary">{words.save}</Button>}>
      <div className="kit-stack">
        <Input label={words.name} defaultValue="ETH/USDT" />
        <Input label={words.price} defaultValue="3800.00" />
        <Row>
          <FormSheet opener="One more" />
          <AskToDelete />
        </Row>
      </div>
    </SheetButton>
  )
}

/**
 * Its 20 tick items each hold their own state and do not close the sheet.
 */
function ListSheet({ opener }: { opener: string }) {
  const words = useWords()
  return (
    <SheetButton opener={opener} title={words.average} density="compact" height={0.5} noPadding>
      <div role="menu" aria-label={words.average}>
        {AVERAGE_PERIODS.map((period) => (
          <TickItem key={period} label={`MA ${period}`} />
        ))}
      </div>
    </SheetButton>
  )
}

/**
 * Callers pass any sheet props except `open` and `onClose`, which the type leaves out because they
 * belong to the state here.
 */
function SheetButton({ opener, ...sheet }: { opener: ReactNode } & Omit<BottomSheetProps, 'open' | 'onClose'>) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button onClick={() => setOpen(true)}>{opener}</Button>
      <BottomSheet {...sheet} open={isOpen} onClose={() => setOpen(false)} />
    </>
  )
}
