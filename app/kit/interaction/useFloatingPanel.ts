import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { usePanelDrag, type PanelDragOptions } from './usePanelDrag.ts'

/** A panel that can be dragged and that Escape closes. */
export function useFloatingPanel<Panel extends HTMLElement = HTMLDivElement>(
  open: boolean,
  onClose: () => void,
  options?: PanelDragOptions,
) {
  const panel = usePanelDrag<Panel>(open, options)
  useEscapeClose(onClose, open, panel.panelRef)
  return panel
}
