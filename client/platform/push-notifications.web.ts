/* The browser app receives no alerts. */
import type { PushFacility } from '@/client/platform/push-notifications'

export const loadPushFacility = async (): Promise<PushFacility | null> => null
