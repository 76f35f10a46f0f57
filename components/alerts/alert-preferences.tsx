import { StyleSheet, Switch, Text, View } from 'react-native'
import { Group, IconButton, Row } from '@/components/ui'
import { colors, type } from '@/components/ui/theme'
import { hourLabel } from '@/domain/notifications/quiet-hours'
import { type AlertPreferences, hourMoved, quietHoursLine, quietHoursOf } from './alert-status'

export interface AlertPreferenceRowsProps {
  preferences: AlertPreferences
  timeZone?: string
  disabled: boolean
  onChange: (change: Partial<AlertPreferences>) => void
}

/** Muting, and the hours in which nothing buzzes. */
export function AlertPreferenceRows({ preferences, timeZone, disabled, onChange }: AlertPreferenceRowsProps) {
  const quiet = quietHoursOf(preferences)
  const setQuiet = (from: number | null, until: number | null) =>
    onChange({ quiet_from_hour: from, quiet_until_hour: until })
  return (
    <Group>
      <Row
        title="Mute all alerts"
        subtitle="Nothing buzzes until you switch this off"
        icon="volume-mute-outline"
        right={
          <Toggle
            label="Mute all alerts"
            value={preferences.muted}
            disabled={disabled}
            onChange={(muted) => onChange({ muted })}
          />
        }
      />
      <Row
        title="Quiet hours"
        subtitle={quietHoursLine(quiet, timeZone)}
        icon="moon-outline"
        right={
          <Toggle
            label="Quiet hours"
            value={quiet !== null}
            disabled={disabled}
            onChange={(on) => (on ? setQuiet(21, 6) : setQuiet(null, null))}
          />
        }
      />
      {quiet && (
        <View style={styles.steppers}>
          <HourStepper
            caption="From"
            hour={quiet.from}
            disabled={disabled}
            onChange={(from) => setQuiet(from, quiet.until)}
          />
          <HourStepper
            caption="Until"
            hour={quiet.until}
            disabled={disabled}
            onChange={(until) => setQuiet(quiet.from, until)}
          />
        </View>
      )}
    </Group>
  )
}

interface ToggleProps {
  label: string
  value: boolean
  disabled: boolean
  onChange: (value: boolean) => void
}

const Toggle = ({ label, value, disabled, onChange }: ToggleProps) => (
  <Switch
    aria-label={label}
    value={value}
    disabled={disabled}
    onValueChange={onChange}
    trackColor={{ false: colors.bgActive, true: colors.accent600 }}
    thumbColor={colors.cream}
    // Browsers draw the thumb of a switch that is on in a colour of their own.
    {...({ activeThumbColor: colors.cream } as object)}
  />
)

interface HourStepperProps {
  caption: string
  hour: number
  disabled: boolean
  onChange: (hour: number) => void
}

const HourStepper = ({ caption, hour, disabled, onChange }: HourStepperProps) => (
  <View style={styles.stepper}>
    <Text style={type.caption}>{caption}</Text>
    <View style={styles.hour}>
      <IconButton
        icon="remove"
        label={`${caption} an hour earlier`}
        disabled={disabled}
        onPress={() => onChange(hourMoved(hour, -1))}
      />
      <Text style={styles.hourLabel}>{hourLabel(hour)}</Text>
      <IconButton
        icon="add"
        label={`${caption} an hour later`}
        disabled={disabled}
        onPress={() => onChange(hourMoved(hour, 1))}
      />
    </View>
  </View>
)

const styles = StyleSheet.create({
  steppers: { flexDirection: 'row', gap: 12, paddingHorizontal: 14, paddingVertical: 12 },
  stepper: { flex: 1, alignItems: 'center', gap: 4 },
  hour: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  hourLabel: { ...type.title, minWidth: 48, textAlign: 'center' },
})
