import { DIRECT_APK } from '../../../config/release.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';

/** "NSFW ", "#nsfw", "18+", "R-18" and the like; not "non-NSFW". */
const FOR_ADULTS =
  /(?<!(?<!\p{L})(?:no|non|not|zero)[\s_-]*)(?<![\p{L}\p{N}])(?:nsfw|porn|hentai|smut|erotic|xxx(?!\p{L})|r-?18(?!\p{N})|18\s?(?:\+|禁)|\+\s?18(?!\p{N}))/iu;

/** For tags of characters and image models. */
export const isAdultTag = (tag: string): boolean => FOR_ADULTS.test(tag.normalize('NFKC'));

/** Whether the user has enabled adult content. */
export const showsAdultContent = async (): Promise<boolean> =>
  DIRECT_APK && (await UserSettingsService.getSetting(UserSettingKey.SHOW_NSFW));
