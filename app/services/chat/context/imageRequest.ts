import type { Character } from '../../../models/characters/Character.ts';
import { DEFAULT_IMAGE_GEN_FALLBACK_PHRASE } from '../../imagegen/ImageGenService.ts';
import { LIST_COMMA } from '../../utils/text.ts';

/** The reply begins with one image prompt of a single line, without double quotes. */
export const IMAGE_PROMPT_GRAMMAR = String.raw`root ::= toolcall nontoolcontent*
toolcall ::= "<stable_diffusion_prompt>" string "</stable_diffusion_prompt>"
nontoolcontent ::= [^<]+
string ::= ([^"\\\x7F\x00-\x1F] | "\\" (["\\bfnrt] | "u" [0-9a-fA-F] [0-9a-fA-F] [0-9a-fA-F] [0-9a-fA-F]))*
`;

export const IMAGE_REQUEST = `{{user}} has asked you to generate an image. {{char}} should reply with only one single-line Stable Diffusion prompt in the format wrapped in <stable_diffusion_prompt></stable_diffusion_prompt> tags:

<stable_diffusion_prompt>
((masterpiece)), photorealistic, [age sex], [physical characteristics], [outfit or pose], [location], [camera style], [lighting or mood]
</stable_diffusion_prompt>`;

export const IMAGE_REQUEST_WITHOUT_MODEL =
  '{{user}} has asked you to generate an image. {{char}} does not have this capability yet, {{char}} should inform {{user}} that they should download Stable Diffusion models in the app before trying again.';

/** The message holds one of the character's trigger phrases, in any letter case. */
export function asksForImage(message: string, { imgGenSettings }: Character): boolean {
  const text = message.toLowerCase();
  return (imgGenSettings?.imgGenFallbackPhrase || DEFAULT_IMAGE_GEN_FALLBACK_PHRASE)
    .split(LIST_COMMA)
    .map((phrase) => phrase.trim().toLowerCase())
    .some((phrase) => phrase && text.includes(phrase));
}
