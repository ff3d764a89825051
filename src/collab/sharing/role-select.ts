import { INVITE_ROLES, type InviteRole, ROLE_LABELS } from '../../engines/sharing/roles';
import { selectField } from '../../shell/ui/small-controls';

export const ROLE_CHOICE_LABELS: Readonly<Record<InviteRole, string>> = ROLE_LABELS;

const OPTIONS = INVITE_ROLES.map(value => ({ value, label: ROLE_CHOICE_LABELS[value] }));
const REMOVE = { value: 'removed', label: 'Remove access' };

/**
 * A list of roles. Browsers report each step of an arrow key through a closed list: what is passed on the way is no
 * choice, so that `onChoose` hears of one only when it is made in the open list, or when the list is left.
 */
export function roleSelect(
  label: string,
  value: InviteRole,
  onChoose?: (role: InviteRole | 'removed') => unknown,
  { remove = false } = {},
): HTMLSelectElement {
  let chosen: InviteRole | 'removed' = value;
  let isStepping = false;
  const choose = (): void => {
    const role = el.value as typeof chosen;
    if (role === chosen) return;
    chosen = role;
    onChoose?.(role);
  };
  const { el } = selectField(
    label,
    remove ? [...OPTIONS, REMOVE] : OPTIONS,
    value,
    () => isStepping || choose(),
  );
  el.addEventListener('keydown', () => {
    isStepping = true;
    setTimeout(() => {
      isStepping = false;
    });
  });
  el.addEventListener('blur', choose);
  return el;
}
