import { TypedSetting } from '../../settings/TypedSetting.ts';
import { asTyped, wholeNumber } from '../../settings/typedValues.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { tellError } from '../../utils/alerts.ts';

/** How much text of documents is added to a message, and what stands around it. */
export class ReferenceSettings {
  readonly maxInjections = new TypedSetting(UserSettingKey.REFERENCE_MAX_INJECTIONS, wholeNumber(1));
  readonly summaryThreshold = new TypedSetting(UserSettingKey.REFERENCE_SUMMARY_THRESHOLD, wholeNumber(0));
  readonly prefix = new TypedSetting(UserSettingKey.REFERENCE_INJECT_PREFIX, asTyped);
  readonly suffix = new TypedSetting(UserSettingKey.REFERENCE_INJECT_SUFFIX, asTyped);

  async load(): Promise<void> {
    const settings = [this.maxInjections, this.summaryThreshold, this.prefix, this.suffix];
    await Promise.all(settings.map((setting) => setting.load())).catch(tellError);
  }
}
