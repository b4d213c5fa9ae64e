import { SettingsForm, textField } from '../../settings/SettingsForm.ts';
import { asTyped, wholeNumber } from '../../settings/typedValues.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';

const FIELDS = {
  maxInjections: textField(UserSettingKey.REFERENCE_MAX_INJECTIONS, wholeNumber(1)),
  summaryThreshold: textField(UserSettingKey.REFERENCE_SUMMARY_THRESHOLD, wholeNumber(0)),
  prefix: textField(UserSettingKey.REFERENCE_INJECT_PREFIX, asTyped),
  suffix: textField(UserSettingKey.REFERENCE_INJECT_SUFFIX, asTyped),
};

/** How much text of documents is added to a message, and what stands around it. */
export class ReferenceSettings extends SettingsForm<typeof FIELDS> {
  constructor() {
    super(FIELDS, { storesTyping: true });
  }
}
