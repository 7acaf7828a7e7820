/*
 * Opens and closes a panel whose code sits behind a dynamic import, inside a boundary that is
 * given the same lazy component.
 */
import { useState } from 'react'
import { Button } from '#app/kit/button/Button.tsx'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { Row, Section } from '#showcase/kit/layout.tsx'

/**
 * Created once, outside the component, since a new lazy component on each render would remount the
 * panel. The string must match the name of the module's export.
 */
const FloatingPanel = lazyWithRetry(() => import('./FloatingPanel.tsx'), 'FloatingPanel', 'The panel')

export function LateScreens() {
  const [isOpen, setOpen] = useState(false)
  return (
    <Section title="Loaded when first shown">
      <Row>
        <Button onClick={() => setOpen(!isOpen)}>Floating panel</Button>
      </Row>
      {isOpen && (
        <LateBoundary screen={FloatingPanel}>
          <FloatingPanel onClose={() => setOpen(false)} />
        </LateBoundary>
      )}
    </Section>
  )
}
