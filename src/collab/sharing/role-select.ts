import { INVITE_ROLES, type InviteRole, ROLE_LABELS } from '../../engines/sharing/roles';
import { selectField } from '../../shell/ui/small-controls';

export const ROLE_CHOICE_LABELS: Readonly<Record<InviteRole, string>> = ROLE_LABELS;

const OPTIONS = INVITE_ROLES.map(value => ({ value, label: ROLE_CHOICE_LABELS[value] }));
const REMOVE = { value: 'removed', label: 'Remove access' };

/**
 * A list of roles. Browsers report every arrow key step in a closed list as a change, so `onChoose` is called
 * only after a choice in the open list, or when the list loses focus.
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
