import { BadRequest } from '@/backend/web/serving/bodies'
import type { FirmCall } from '@/backend/web/serving/route'
import type { PermissionKey } from '@/domain/access/permission-catalogue'
import { can, permissionRefusal, permissionsInFirm } from '@/domain/access/permissions'

type Caller = Pick<FirmCall, 'person'>

/** What the caller may do in their firm, by their role and what they were granted or denied. */
export const permissionsOf = ({ person }: Caller): ReadonlySet<string> => permissionsInFirm(person)

/** Ends the request with a sentence for whoever may not do this. */
export function demand(caller: Caller, permission: PermissionKey): void {
  if (can(permissionsOf(caller), permission)) return
  throw new BadRequest(permissionRefusal(permission), 403, 'not_allowed')
}
