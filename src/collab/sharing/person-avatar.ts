import { buildElement } from '../../shell/ui/build-element';
import { avatarColor, avatarInitial } from '../avatars';
import './person-avatar.css';

/** Returns a round avatar in the person's color. */
export function personAvatar(name: string, id = name): HTMLElement {
  return buildElement(
    'span.person-avatar',
    { 'aria-hidden': 'true', style: { backgroundColor: avatarColor(id) } },
    avatarInitial(name),
  );
}
