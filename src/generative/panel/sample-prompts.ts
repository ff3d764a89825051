/** The prompts that Suggest offers, by content type. */
const SAMPLE_PROMPTS: Readonly<Record<string, readonly string[]>> = {
  subject: [
    'a fox curled up asleep',
    'a vintage bicycle with a basket of lemons',
    'a cactus in a terracotta pot',
    'a lighthouse on a small rock',
    'a cup of coffee with steam swirls',
    'a paper airplane',
  ],
  scene: [
    'a quiet harbor town at sunset',
    'a camping tent under a starry sky',
    'a city rooftop garden in spring',
    'snowy mountains above a pine forest',
    'a desert road with a single gas station',
  ],
  icon: [
    'a padlock',
    'a cloud with an upward arrow',
    'a shopping bag',
    'a leaf',
    'a map pin with a heart',
    'a gear',
  ],
  pattern: [
    'tiny strawberries and leaves',
    'geometric waves in navy and coral',
    'scattered stars and moons',
    'tropical monstera leaves',
    'folk art flowers',
  ],
};

/** Returns a random sample prompt other than the current one. */
export function anotherPrompt(kind: string, current: string): string {
  // A kind without its own list uses the subject prompts.
  const prompts = SAMPLE_PROMPTS[kind] ?? SAMPLE_PROMPTS.subject;
  // Leaves out the current text so that repeated clicks change it. Text typed by the user usually
  // matches nothing, so all prompts remain.
  const others = prompts.filter(prompt => prompt !== current);
  // With 5 prompts left, a random value of 0.5 gives 2.5 and thus index 2. If none were left,
  // index 0 would be undefined and the first prompt would be returned.
  return others[Math.floor(Math.random() * others.length)] ?? prompts[0];
}
