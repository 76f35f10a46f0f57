import { StyleSheet, View } from 'react-native'
import type { PushRegistration } from '@/client/push'
import { Button, Notice } from '@/components/ui'
import type { AlertStatus } from './alert-status'

interface PhoneAlertsProps {
  status: AlertStatus | null
  /** The phone's own registration. Null until it is known. */
  phone: PushRegistration | null
  /** The key of the action that runs now. */
  running: string | null
  onTurnOn: () => void
  onTurnOff: () => void
  onTest: () => void
}

/** Whether this phone gets alerts, and the way to change that. */
export function PhoneAlerts({ status, phone, running, onTurnOn, onTurnOff, onTest }: PhoneAlertsProps) {
  if (status?.unavailable) return <Notice icon="information-circle-outline">{status.unavailable}</Notice>
  const channel = status?.channels.expo
  if (phone?.state === 'unavailable') {
    return (
      <Notice tone="amber" icon="construct-outline">
        {phone.reason}
      </Notice>
    )
  }
  if (status && !channel?.available) {
    return (
      <Notice icon="information-circle-outline">
        {channel?.reason || 'Phone alerts are switched off on this Tarnel server.'}
      </Notice>
    )
  }
  if (phone?.state === 'on') {
    return (
      <View style={styles.column}>
        <Notice tone="green" icon="notifications-outline">
          Alerts are on for this phone.
        </Notice>
        <View style={styles.buttons}>
          <Button
            compact
            label="Send a test"
            variant="secondary"
            loading={running === 'test'}
            disabled={running !== null}
            onPress={onTest}
            style={styles.half}
          />
          <Button
            compact
            label="Turn off"
            variant="ghost"
            loading={running === 'off'}
            disabled={running !== null}
            onPress={onTurnOff}
            style={styles.half}
          />
        </View>
      </View>
    )
  }
  if (phone?.state === 'off' && !phone.canAsk) {
    return (
      <Notice tone="amber" icon="notifications-off-outline">
        {phone.reason || 'Notifications for Tarnel are turned off in your phone’s settings.'}
      </Notice>
    )
  }
  return (
    <Button
      label="Turn on alerts"
      icon="notifications-outline"
      loading={running === 'on'}
      disabled={running !== null || phone === null}
      onPress={onTurnOn}
    />
  )
}

const styles = StyleSheet.create({
  column: { gap: 10 },
  buttons: { flexDirection: 'row', gap: 10 },
  half: { flex: 1 },
})
