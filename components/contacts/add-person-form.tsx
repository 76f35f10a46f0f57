import { StyleSheet, Text } from 'react-native'
import { errorMessage } from '@/client/api-error'
import { type ContactCompany, contactsApi } from '@/client/contacts-api'
import { showAlert } from '@/client/platform/dialogs'
import { useKept } from '@/components/projects/use-kept'
import { Button, Field, GlassPane } from '@/components/ui'
import { type } from '@/components/ui/theme'

const NO_PERSON = { name: '', mobile: '', email: '', role: '' }

export interface AddPersonFormProps {
  company: Pick<ContactCompany, 'id' | 'name'>
  /** Closed, it shows nothing and keeps what was typed. */
  open: boolean
  onAdded: () => void
}

export function AddPersonForm({ company, open, onAdded }: AddPersonFormProps) {
  // Somebody who can't be added after the person has left the screen is there again when they come back.
  const [saving, setSaving] = useKept(`person at ${company.id} saving`, false, (value) => value)
  const [typed, setTyped] = useKept(`person at ${company.id}`, NO_PERSON, () => saving)
  const { name, mobile, email, role } = typed
  const change = (field: keyof typeof NO_PERSON) => (text: string) => setTyped({ ...typed, [field]: text })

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
      setTyped(NO_PERSON)
      onAdded()
    } catch (failure) {
      showAlert("Couldn't add them", errorMessage(failure))
    } finally {
      setSaving(false)
    }
  }
  if (!open) return null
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
