/*
 * Shows dialogs of two sizes, one of them without a backdrop, and a confirmation that is opened by
 * a function call. The editor dialog holds menus, a popover and a further copy of itself, so that
 * layers can be opened on top of each other. Each editor owns its open state, while the
 * confirmation has none here.
 */
import { useState } from 'react'
import { Button } from '#app/kit/button/Button.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent, type DialogContentProps } from '#app/kit/dialog/DialogContent.tsx'
import {
  DialogBody,
  DialogCloseButton,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#app/kit/dialog/dialogParts.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Pair, Row, Section } from '#showcase/kit/layout.tsx'
import { useWords } from '#showcase/kit/useWords.ts'
import { ChartMenu, RangePopover } from './Menus.tsx'

export function Dialogs() {
  return (
    <Section title="Dialogs">
      <Row>
        <AlertEditor opener="Dialog" size="md" />
        <AlertEditor opener="Not modal" size="sm" backdrop={false} />
        <AskToDelete />
      </Row>
    </Section>
  )
}

/**
 * The props besides `opener` go straight to DialogContent. The editor contains itself, so dialogs
 * stack as deep as someone keeps clicking. This depends on a closed dialog leaving its content
 * unmounted, or the recursion would never end.
 */
function AlertEditor({ opener, ...look }: { opener: string } & Pick<DialogContentProps, 'size' | 'backdrop'>) {
  const words = useWords()
  // Each nested editor has its own flag, so the buttons of an inner dialog leave the outer one's
  // flag alone. Cancel and Save both just clear it, and what was typed goes nowhere.
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button onClick={() => setOpen(true)}>{opener}</Button>
      <Dialog open={isOpen} onOpenChange={setOpen}>
        <DialogPortal>
          <DialogContent {...look} gradient={false}>
            <DialogHeader>
              <DialogTitle>{words.editAlert}</DialogTitle>
              <DialogCloseButton />
            </DialogHeader>
            <DialogDescription className="sr-only">{words.nameHint}</DialogDescription>
            <DialogBody className="kit-stack">
              <Pair>
                <Input label={words.name} defaultValue="ETH/USDT" data-autofocus />
                <Input label={words.price} defaultValue="3800.00" />
              </Pair>
              <Row>
                <ChartMenu />
                <RangePopover />
                <AlertEditor opener="One more" size="sm" />
              </Row>
            </DialogBody>
            <DialogFooter>
              <Button onClick={() => setOpen(false)}>{words.cancel}</Button>
              <Button variant="primary" onClick={() => setOpen(false)}>
                {words.save}
              </Button>
            </DialogFooter>
          </DialogContent>
        </DialogPortal>
      </Dialog>
    </>
  )
}

/**
 * Exported because the sheets offer the same confirmation from inside a sheet.
 */
export function AskToDelete() {
  const words = useWords()
  // Asks with the words of the current language, and the summary lists the instrument and its
  // price with a change marked as up.
  const ask = () =>
    confirmDialog({
      title: words.removeQuestion,
      message: words.removeWarning,
      confirmText: words.removeAlert,
      summary: [
        { label: words.instrument, value: 'ETH/USDT' },
        { label: words.price, value: '3800.00', change: { tone: 'up', text: '+5.22%' } },
      ],
    })
  // The answer is dropped with `void`, so confirming removes nothing.
  return <Button onClick={() => void ask()}>Confirmation</Button>
}
