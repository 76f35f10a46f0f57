import { addFactor } from '@/backend/auth/factors'
import { codeAt } from '@/backend/auth/totp'
import { createUser } from '@/backend/auth/users'
import { NOW } from '@/tests/firm'
import { currentFirm } from '@/tests/screens/requests'

export const ACCOUNT = { email: 'kim@firm.test', password: 'a long password' }
const SECRET = 'JBSWY3DPEHPK3PXP'

/** What the person's authenticator app shows. */
export const codeNow = () => codeAt(SECRET, NOW)

/** An admin of the firm who signs in with a password; and whether the firm asks for a code, and they can give one. */
export async function addAccount({ asked = false, enrolled = false } = {}): Promise<string> {
  const firm = currentFirm()
  return firm.backend.asService(async (sql) => {
    const id = await createUser(sql, NOW, ACCOUNT)
    await sql.query(
      `insert into profiles (id, organisation_id, role, full_name, email) values ($1, $2, 'admin', 'Kim Lee', $3)`,
      [id, firm.id, ACCOUNT.email],
    )
    if (enrolled) await addFactor(sql, NOW, id, { secret: SECRET, status: 'verified' })
    if (asked) {
      await sql.query(
        'insert into org_security_settings (organisation_id, two_step_signin_for_admins) values ($1, true)',
        [firm.id],
      )
    }
    return id
  })
}
