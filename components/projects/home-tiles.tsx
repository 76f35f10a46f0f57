import { StyleSheet, Text, View } from 'react-native'
import { Eyebrow, GlassFill, glassSurface, Num } from '@/components/ui'
import { Icon, type IconName } from '@/components/ui/icon'
import { Press } from '@/components/ui/press'
import { useTextScale } from '@/components/ui/text-scale'
import { colors, fonts, radius, spacing, type } from '@/components/ui/theme'
import { useTileWidth } from '@/components/ui/tile-width'
import type { ProgrammeGlance } from '@/domain/programme/glance'
import { type Figure, type GlanceText, lateText, onNow, upNext } from './job-home-model'

/** What stands on a job's home above its links. */

export interface LedgerStatProps extends Figure {
  label: string
  /** A small line below. */
  note?: string
}

export const LedgerStat = ({ label, text, color, note }: LedgerStatProps) => (
  <View style={[styles.stat, useTileWidth(3)]}>
    <Eyebrow>{label}</Eyebrow>
    <Num size="lg" numberOfLines={1} color={color}>
      {text}
    </Num>
    {note !== undefined && (
      <Text numberOfLines={1} style={type.caption}>
        {note}
      </Text>
    )}
  </View>
)

export interface SiteActionProps {
  icon: IconName
  label: string
  meta: Figure
  primary?: boolean
  onPress: () => void
}

/** Pressed with gloves on, so as large as three in a row can be. */
export function SiteAction({ icon, label, meta, primary = false, onPress }: SiteActionProps) {
  const width = useTileWidth(primary ? 2 : 4)
  return (
    <Press
      role="button"
      aria-label={`${label}, ${meta.text}`}
      onPress={onPress}
      style={({ pressed }) => [
        styles.action,
        width,
        primary && styles.primary,
        primary && pressed && { opacity: 0.85 },
      ]}
    >
      {({ pressed }) => (
        <>
          {!primary && <GlassFill pressed={pressed} />}
          <Icon name={icon} size={26} color={primary ? colors.bgBase : colors.accent} />
          <Text style={[styles.actionLabel, primary && { color: colors.bgBase }]}>{label}</Text>
          <Text
            numberOfLines={1}
            adjustsFontSizeToFit
            minimumFontScale={0.7}
            style={[styles.meta, { color: primary ? colors.bgBase : (meta.color ?? colors.textDim) }]}
          >
            {meta.text}
          </Text>
        </>
      )}
    </Press>
  )
}

export interface TileProps extends Figure {
  label: string
  onPress: () => void
}

export const Tile = ({ label, text, color, onPress }: TileProps) => (
  <Press role="button" aria-label={`${label}: ${text}`} onPress={onPress} style={[styles.tile, useTileWidth(2)]}>
    {({ pressed }) => (
      <>
        <GlassFill pressed={pressed} />
        <Eyebrow>{label}</Eyebrow>
        <Num size="lg" numberOfLines={1} color={color}>
          {text}
        </Num>
      </>
    )}
  </Press>
)

export interface ProgrammeCardProps {
  glance: ProgrammeGlance
  onPress: () => void
}

export function ProgrammeCard({ glance, onPress }: ProgrammeCardProps) {
  const { pct, next, late } = glance
  const now = onNow(glance)
  return (
    <Press
      role="button"
      aria-label={`Programme, ${pct} percent done. Opens the programme.`}
      onPress={onPress}
      style={styles.programme}
    >
      {({ pressed }) => (
        <>
          <GlassFill pressed={pressed} />
          <View style={styles.programmeTop}>
            <Eyebrow style={styles.fill}>programme</Eyebrow>
            <Num color={colors.textPrimary}>{`${pct}% done`}</Num>
            <Icon name="open-outline" size={15} color={colors.textGhost} />
          </View>
          <View style={styles.track}>
            <View style={[styles.bar, { width: `${Math.min(pct, 100)}%` }]} />
          </View>
          {now && <GlanceLine label="on now" {...now} />}
          {next && <GlanceLine label="next" {...upNext(next)} />}
          {late > 0 && <Text style={styles.late}>{lateText(late)}</Text>}
        </>
      )}
    </Press>
  )
}

function GlanceLine({ label, name, meta }: GlanceText & { label: string }) {
  const textScale = useTextScale()
  const lines = Math.ceil(textScale)
  return (
    <View style={styles.glance}>
      <Eyebrow style={[styles.glanceLabel, { minWidth: 48 * textScale }]}>{label}</Eyebrow>
      <View style={styles.fill}>
        <Text numberOfLines={lines} style={styles.glanceName}>
          {name}
        </Text>
        {meta !== '' && (
          <Text numberOfLines={lines} style={type.caption}>
            {meta}
          </Text>
        )}
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  stat: { gap: 3 },
  action: {
    ...glassSurface,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
    minHeight: 96,
    paddingHorizontal: 4,
    paddingVertical: 12,
    borderRadius: radius.xl,
  },
  // Bright enough for the sun.
  primary: { backgroundColor: colors.cream, borderColor: colors.cream },
  actionLabel: { ...type.title, fontFamily: fonts.sansBold },
  meta: { ...type.caption, fontSize: 11 },
  tile: {
    ...glassSurface,
    gap: 4,
    minHeight: 64,
    padding: 14,
    borderRadius: radius.xl,
  },
  programme: { ...glassSurface, gap: 12, padding: spacing.md, borderRadius: radius.xl },
  programmeTop: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  track: { height: 4, overflow: 'hidden', borderRadius: 2, backgroundColor: colors.bgActive },
  bar: { height: 4, borderRadius: 2, backgroundColor: colors.accent },
  glance: { flexDirection: 'row', alignItems: 'baseline', gap: 12 },
  glanceLabel: { flexShrink: 0 },
  glanceName: { ...type.bodySmall, fontFamily: fonts.sansSemi, color: colors.textBody },
  late: { ...type.caption, color: colors.dangerFg },
})
