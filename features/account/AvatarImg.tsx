import { useState, type ComponentProps, type ReactNode } from 'react'
import { createLogger } from '#packages/core/logging/createLogger.ts'

const DEFAULT_AVATAR_SVG =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><path fill="#777" d="M0 0h64v64H0z"/>' +
  '<g fill="#ddd"><circle cx="32" cy="25" r="11"/><circle cx="32" cy="64" r="23"/></g></svg>'

export const DEFAULT_AVATAR_IMAGE = `data:image/svg+xml,${encodeURIComponent(DEFAULT_AVATAR_SVG)}`

interface AvatarImgProps {
  src: string | null | undefined
  /** Shown without an address, and in place of an image that has failed. */
  fallback: ReactNode
  imgProps?: ComponentProps<'img'>
}

const log = createLogger('AvatarImg')

export function AvatarImg({ src, fallback, imgProps }: AvatarImgProps) {
  const [failedSrc, setFailedSrc] = useState<string>()
  if (!src || src === failedSrc) return fallback
  return (
    <img
      alt=""
      {...imgProps}
      src={src}
      onError={(event) => {
        log.warn('头像加载失败，回退到首字母占位', src)
        setFailedSrc(src)
        imgProps?.onError?.(event)
      }}
    />
  )
}
