import { avatarColor, avatarInitial } from '../../engines/sharing/comment-operations';
import { buildElement } from '../../shell/ui/build-element';
import './person-avatar.css';

/** A round mark for a person, in the colour that they have everywhere. */
export function personAvatar(name: string, id = name): HTMLElement {
  return buildElement(
    'span.person-avatar',
    { 'aria-hidden': 'true', style: { backgroundColor: avatarColor(id) } },
    avatarInitial(name),
  );
}
