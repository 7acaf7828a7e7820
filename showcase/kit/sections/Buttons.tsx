/*
 * Shows the text buttons at rest, disabled and busy, followed by buttons with glyphs, icon buttons
 * and a pager. The first three rows come from one helper, so a variant added there appears in each
 * of those states. The magnet button and the pager really respond, and their state is kept in the
 * section.
 */
import { Bell, ChevronDown, Magnet, Pencil, Plus } from 'lucide-react'
import { useState } from 'react'
import { Button, type ButtonProps } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Pager } from '#app/kit/button/Pager.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { Row, Section } from '#showcase/kit/layout.tsx'
import { useWords } from '#showcase/kit/useWords.ts'

export function Buttons() {
  const words = useWords()
  // Feeds `aria-pressed`, which makes the magnet a toggle button for assistive technology.
  const [isMagnetOn, setMagnetOn] = useState(true)
  // Pages count from 1 here, and the pager below is told that there are 5.
  const [page, setPage] = useState(1)
  // One element serves four icon buttons. React elements are immutable descriptions, so the same
  // one can be placed several times.
  const pencil = <Icon icon={Pencil} />
  return (
    <Section title="Buttons">
      <Variants label="Rest" />
      <Variants label="Disabled" disabled />
      <Variants label="Busy" loading />
      <Row label="Glyphs">
        <Button icon={<Icon icon={Plus} />}>{words.add}</Button>
        <Button variant="ghost" aria-expanded iconRight={<Icon icon={ChevronDown} size="sm" />}>
          {words.style}
        </Button>
        <Button variant="primary" loading icon={<Icon icon={Plus} />}>
          {words.save}
        </Button>
      </Row>
      <Row label="Icons">
        <IconButton aria-label="Edit" icon={pencil} />
        <IconButton aria-label="Edit, subtle" variant="subtle" icon={pencil} />
        <IconButton aria-label="Edit, open" aria-expanded icon={pencil} />
        <Tooltip
          content={
            <>
              {words.magnet}
              <kbd>Ctrl M</kbd>
            </>
          }
        >
          <IconButton
            aria-label={words.magnet}
            aria-pressed={isMagnetOn}
            icon={<Icon icon={Magnet} />}
            onClick={() => setMagnetOn(!isMagnetOn)}
          />
        </Tooltip>
        <IconButton aria-label="Notifications, 3 unread" badge={3} icon={<Icon icon={Bell} />} />
        <Tooltip content="Select a drawing first" placement="bottom">
          <IconButton aria-label="Edit, disabled" disabled icon={pencil} />
        </Tooltip>
      </Row>
      <Row label="Pages">
        <Pager page={page} pageCount={5} previousLabel="Previous page" nextLabel="Next page" onPage={setPage} />
      </Row>
    </Section>
  )
}

/**
 * Draws the four variants in one state. What is left after `label` is spread on each button: the
 * busy row passes { loading: true }, while the row at rest passes an empty object. The type admits
 * just `disabled` and `loading`, so a row cannot change the variant.
 */
function Variants({ label, ...state }: { label: string } & Pick<ButtonProps, 'disabled' | 'loading'>) {
  const words = useWords()
  return (
    <Row label={label}>
      <Button variant="primary" {...state}>
        {words.save}
      </Button>
      <Button {...state}>{words.cancel}</Button>
      <Button variant="ghost" {...state}>
        {words.reset}
      </Button>
      <Button variant="danger" {...state}>
        {words.remove}
      </Button>
    </Row>
  )
}
