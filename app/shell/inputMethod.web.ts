/**
 * While an input method builds a word, Enter accepts it and Escape drops it: none of the app's keys. Some browsers say
 * that a conversion has ended before they tell of the key that ended it; that one has the code of input methods.
 */
export function leaveKeysToInputMethod(): void {
  addEventListener(
    'keydown',
    (event) => {
      if (event.isComposing || event.keyCode === INPUT_METHOD) event.stopImmediatePropagation();
    },
    { capture: true },
  );
}

const INPUT_METHOD = 229;
