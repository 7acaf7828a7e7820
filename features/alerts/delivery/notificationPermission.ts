// Whether the browser lets this page show system notifications.
import { isDesktopHost } from '#services/config/shell.ts'
import { readAlertSoundSettings } from './alertSounds.ts'

export const PERMISSION_TEXTS: Record<NotificationPermission | 'unsupported', string | undefined> = {
  granted: 'settings.alerts.permissionGranted',
  denied: 'settings.alerts.permissionDenied',
  unsupported: 'settings.alerts.permissionUnsupported',
  default: undefined,
}

export function readNotificationPermission(): NotificationPermission | 'unsupported' {
  if (isDesktopHost()) return 'granted'
  return typeof Notification === 'undefined' ? 'unsupported' : Notification.permission
}

/**
 * Asks the user, unless that is decided or this device shows no notifications anyway. Call it within a click, before
 * anything is awaited: some browsers refuse the question at any other time, and nobody sees it in a hidden tab.
 */
export function askForNotifications(): void {
  if (readNotificationPermission() !== 'default' || !readAlertSoundSettings().desktopNotification) return
  void Notification.requestPermission()
}
