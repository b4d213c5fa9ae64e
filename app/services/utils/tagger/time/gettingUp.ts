/** "I have to get up at 6 tomorrow": it is about the morning, and wants an alarm though it asks nobody. */
export const GETTING_UP = '(?:(?:get|getting|be) (?:up|awake|out of bed)|wak(?:e|ing) up)';
