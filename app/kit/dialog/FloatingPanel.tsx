/*
 * Draws a titled frame with a close button in its header, around whatever children it gets. It has
 * no open state and handles neither Escape nor focus itself: the button only calls `onClose`, and
 * the owner has to stop rendering the panel.
 */
import { useId, type ComponentProps, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { CloseIcon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import './FloatingPanel.css'

/**
 * The `title` of a div is a plain string for its tooltip, so it is removed to let a node take the
 * name.
 */
interface FloatingPanelProps extends Omit<ComponentProps<'div'>, 'title'> {
  title: ReactNode
  leading?: ReactNode
  count?: ReactNode
  /**
   * If it is missing, the translated word for closing is used.
   */
  closeLabel?: string
  onClose: () => void
  /** Makes the header a grip. It and the place come from `useFloatingPanel`. */
  onGrab?: ComponentProps<'div'>['onPointerDown']
}

/** The frame of a panel that lies over the chart and leaves it usable. */
export function FloatingPanel({
  title,
  leading,
  count,
  closeLabel,
  onClose,
  onGrab,
  className,
  children,
  ...rest
}: FloatingPanelProps) {
  const { t } = useI18n()
  const titleId = useId()
  // `aria-labelledby` takes precedence over `aria-label`, so it is dropped when the caller gives a
  // label. Otherwise the header's title names the panel.
  return (
    <div
      role="dialog"
      aria-labelledby={rest['aria-label'] ? undefined : titleId}
      className={classNames('ks-floating-panel', className)}
      {...rest}
    >
      <PanelHeader
        className={onGrab && 'ks-floating-panel__grip'}
        leading={leading}
        title={title}
        titleId={titleId}
        count={count}
        actions={
          <IconButton size="sm" icon={<CloseIcon />} aria-label={closeLabel ?? t('common.close')} onClick={onClose} />
        }
        onPointerDown={onGrab}
      />
      {children}
    </div>
  )
}
