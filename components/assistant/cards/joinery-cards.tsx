import { StyleSheet, Text } from 'react-native'
import { type CardCrate, type CardUnit, cardCrate, cardUnit } from '@/client/card-loaders'
import { Eyebrow, LiveCard, Shell } from '@/components/assistant/cards/card-parts'
import { crateLine, crateUnits, isUnitLate, unitLine } from '@/components/assistant/cards/cards-model'
import { openWeb } from '@/components/ui/open-web'
import { colors, fonts, type } from '@/components/ui/theme'
import { localDay } from '@/domain/shared/days'
import { STAGE_WORDS, type UnitStage } from '@/domain/workshop/label-words'

/** The workshop's page of a job on the web app. */
const workshopOf = (projectId: string) => `/projects/${encodeURIComponent(projectId)}/manufacturing`

export const UnitCard = ({ id }: { id: string }) => (
  <LiveCard load={() => cardUnit(id)} of={id}>
    {(unit) => <Unit unit={unit} />}
  </LiveCard>
)

function Unit({ unit }: { unit: CardUnit }) {
  const { id, projectId, projectName, tag, name, status } = unit
  const isLate = isUnitLate(unit, localDay())
  const stage = Object.hasOwn(STAGE_WORDS, status) ? STAGE_WORDS[status as UnitStage] : status
  return (
    <Shell onPress={projectId ? () => openWeb(`${workshopOf(projectId)}/units/${encodeURIComponent(id)}`) : undefined}>
      <Eyebrow
        icon="cube-outline"
        label={projectName || 'Joinery'}
        right={
          <Text style={[type.eyebrow, { color: isLate ? colors.dangerFg : colors.accent }]}>{stage.toUpperCase()}</Text>
        }
      />
      <Text numberOfLines={2} style={type.title}>
        {[tag, name].filter(Boolean).join(' · ')}
      </Text>
      <Text style={[styles.figures, isLate && { color: colors.dangerFg }]}>{unitLine(unit, isLate)}</Text>
    </Shell>
  )
}

export const CrateCard = ({ id }: { id: string }) => (
  <LiveCard load={() => cardCrate(id)} of={id}>
    {(crate) => <Crate crate={crate} />}
  </LiveCard>
)

function Crate({ crate }: { crate: CardCrate }) {
  const { projectId, number, address, deliveredAt } = crate
  return (
    <Shell onPress={projectId ? () => openWeb(workshopOf(projectId)) : undefined}>
      <Eyebrow
        icon="cube"
        label={`Crate ${number}`}
        right={<Text style={[type.eyebrow, { color: colors.textDim }]}>{crateUnits(crate)}</Text>}
      />
      <Text style={[type.body, deliveredAt ? { color: colors.accent } : null]}>{crateLine(crate)}</Text>
      {address ? (
        <Text numberOfLines={1} style={type.caption}>
          {address}
        </Text>
      ) : null}
    </Shell>
  )
}

const styles = StyleSheet.create({
  figures: { fontFamily: fonts.mono, fontSize: 12, lineHeight: 17, color: colors.textMuted },
})
