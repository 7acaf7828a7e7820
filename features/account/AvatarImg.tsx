/*
 * Draws an avatar picture and swaps in the fallback when there is no address or the picture fails
 * to load.
 */
import { useState, type ComponentProps, type ReactNode } from 'react'
import { createLogger } from '#packages/core/logging/createLogger.ts'

interface AvatarImgProps {
  src: string | null | undefined
  /** Shown without an address, and in place of an image that has failed. */
  fallback: ReactNode
  imgProps?: ComponentProps<'img'>
}

const log = createLogger('AvatarImg')

export function AvatarImg({ src, fallback, imgProps }: AvatarImgProps) {
  // Holds the failed address instead of a flag, so a new `src` gets its own try without any reset.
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
