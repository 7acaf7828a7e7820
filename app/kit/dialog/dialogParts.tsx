/*
 * Supplies the styled parts from which a dialog is put together. Title, description and close
 * button take their ids and the close function from the context of the dialog around them, while
 * header, body and footer add only layout and need no context.
 */
import type { ComponentProps } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { CloseIcon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { letKeysScroll } from '#app/kit/focus/letKeysScroll.ts'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { useDialog } from './DialogContext.ts'

export function DialogHeader({ className, ...rest }: ComponentProps<'div'>) {
  // The class name is taken out of the props, since in `rest` it would replace the part's own
  // class.
  return <div className={classNames('ks-dialog__header', className)} {...rest} />
}

export function DialogTitle({ className, ...rest }: Omit<ComponentProps<'h2'>, 'id'>) {
  return <h2 id={useDialog().titleId} className={classNames('ks-dialog__title', className)} {...rest} />
}

/** Give it the class `sr-only` for a description that only screen readers get. */
export function DialogDescription({ className, ...rest }: Omit<ComponentProps<'p'>, 'id'>) {
  return <p id={useDialog().descriptionId} className={classNames('ks-dialog__description', className)} {...rest} />
}

/** The region that scrolls when the window is too low. */
export function DialogBody({ className, ref, ...rest }: ComponentProps<'div'>) {
  // A ref left in `rest` would override the merged one, and `letKeysScroll` would never get the
  // element.
  return <div ref={useMergedRef(letKeysScroll, ref)} className={classNames('ks-dialog__body', className)} {...rest} />
}

export function DialogFooter({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={classNames('ks-dialog__footer', className)} {...rest} />
}

interface DialogCloseButtonProps {
  className?: string
  label?: string
  disabled?: boolean
}

export function DialogCloseButton({ className, label, disabled }: DialogCloseButtonProps) {
  const { t } = useI18n()
  // Only a missing label falls back to the translated one.
  return (
    <IconButton
      className={classNames('ks-dialog__close', className)}
      aria-label={label ?? t('common.close')}
      icon={<CloseIcon />}
      disabled={disabled}
      data-closes
      onClick={useDialog().close}
    />
  )
}
