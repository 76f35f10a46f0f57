import { StyleSheet, Text, useWindowDimensions, View } from 'react-native'
import { Eyebrow, Num } from '@/components/ui'
import { WIDEST } from '@/components/ui/surfaces'
import { useTextScale } from '@/components/ui/text-scale'
import { spacing, type } from '@/components/ui/theme'
import type { Figure } from './job-home-model'
import { columnsFor, type LedgerColumns } from './ledger-columns'

interface LedgerFigure extends Figure {
  label: string
  /** A small line below the figure. */
  note?: string
}

/** The figures that a screen begins with, side by side and all equally large. */
export function Ledger({ figures }: { figures: readonly LedgerFigure[] }) {
  const room = Math.min(useWindowDimensions().width, WIDEST) - 2 * spacing.md
  const { fontSize, isEven } = columnsFor(figures, room, useTextScale())
  return (
    <View style={styles.ledger}>
      {figures.map((figure) => (
        <LedgerStat key={figure.label} {...figure} fontSize={fontSize} isEven={isEven} />
      ))}
    </View>
  )
}

const LedgerStat = ({ label, text, color, note, fontSize, isEven }: LedgerFigure & LedgerColumns) => (
  <View style={[styles.figure, isEven && styles.even]}>
    <Eyebrow>{label}</Eyebrow>
    <Num size="lg" color={color} style={{ fontSize }}>
      {text}
    </Num>
    {note !== undefined && <Text style={type.caption}>{note}</Text>}
  </View>
)

const styles = StyleSheet.create({
  ledger: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  figure: { flexGrow: 1, gap: 3 },
  even: { flexBasis: 0 },
})
