import { StyleSheet, Text } from 'react-native'
import { errorMessage } from '@/client/api-error'
import { type ContactCompany, contactsApi } from '@/client/contacts-api'
import { showAlert } from '@/client/platform/dialogs'
import { useKept } from '@/components/projects/use-kept'
import { Button, Field, GlassPane } from '@/components/ui'
import { type } from '@/components/ui/theme'

export const NO_PERSON = { name: '', mobile: '', email: '', role: '' }

export interface AddPersonFormProps {
  company: Pick<ContactCompany, 'id' | 'name'>
  /** What has been typed. The screen keeps it while the form is closed. */
  typed: typeof NO_PERSON
  onChange: (typed: typeof NO_PERSON) => void
  onAdded: () => void
}

export function AddPersonForm({ company, typed, onChange, onAdded }: AddPersonFormProps) {
  const { name, mobile, email, role } = typed
  const [saving, setSaving] = useKept(`person at ${company.id} saving`, false, (value) => value)
  const change = (field: keyof typeof NO_PERSON) => (text: string) => onChange({ ...typed, [field]: text })

  const add = async () => {
    setSaving(true)
    try {
      await contactsApi.addPerson({
        name: name.trim(),
        company_id: company.id,
        ...(mobile.trim() && { phone: mobile.trim() }),
        ...(email.trim() && { email: email.trim() }),
        ...(role.trim() && { job_title: role.trim() }),
      })
      onAdded()
    } catch (failure) {
      showAlert("Couldn't add them", errorMessage(failure))
    } finally {
      setSaving(false)
    }
  }
  return (
    <GlassPane style={styles.form}>
      <Text style={type.caption}>{`add a person at ${company.name}`}</Text>
      <Field placeholder="Name" value={name} onChangeText={change('name')} autoCapitalize="words" />
      <Field placeholder="Mobile" value={mobile} onChangeText={change('mobile')} keyboardType="phone-pad" />
      <Field
        placeholder="Email"
        value={email}
        onChangeText={change('email')}
        keyboardType="email-address"
        autoCapitalize="none"
      />
      <Field placeholder="Role (e.g. Site lead)" value={role} onChangeText={change('role')} />
      <Button variant="accent" label="Add" loading={saving} disabled={name.trim() === ''} onPress={add} />
    </GlassPane>
  )
}

const styles = StyleSheet.create({ form: { gap: 10, padding: 14, marginBottom: 12 } })
