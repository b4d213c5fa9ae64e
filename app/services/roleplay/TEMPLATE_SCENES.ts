import type { RoleplayScene } from '../database/RoleplaySceneTable.ts';
import { TEMPLATE_PICTURES } from './scenePictures.ts';

/** The pictures are part of the app. */
const template = (id: number, name: string, picture: string, description: string): RoleplayScene => ({
  id,
  name,
  description,
  image: `${TEMPLATE_PICTURES}${picture}.jpg`,
  backgroundImage: `${TEMPLATE_PICTURES}${picture}_bg.jpg`,
  chatBackgroundImage: `${TEMPLATE_PICTURES}${picture}_chatbg.jpg`,
  interactivity: null,
  participants: null,
  attachedLorebookIds: null,
  nonInteractive: 0,
  basicMode: 0,
});

/** Templates for new scenes. They are not stored themselves. */
export const TEMPLATE_SCENES: readonly RoleplayScene[] = [
  template(
    -1,
    'The Castle',
    'castle',
    'It is dusk. The group of adventurers approach a castle, seemingly rising out of the swamp. Their long journey is almost over, but the most challenging part is yet to come.',
  ),
  template(
    -2,
    'The Light',
    'light',
    'The characters are exploring in the woods where they come across a strange flickering light in a clearing.',
  ),
  template(
    -3,
    'The Round-table',
    'roundtable',
    'Everyone is seated around a round-table. They are discussing the next course of action in destroying an evil pendant - an artifact left by the Dark Lord.',
  ),
];
