/**
 * What the law has labels set off in a list of ingredients, whatever the language: the beginnings of its names. With `=` behind it a
 * name is whole. What other words are joined to is there as it stands before these, as in Selleriesalz.
 */
const NAMES = `
wheat weizen blé froment frument grano trigo tarwe hvete hvede vete= vetemjöl vehn vehnä nisu kvie pszen pšeni búza grâu buğday
  dinkel spelt épeautre espelta orkisz gluten glúten glutine
rye= roggen seigle segale centeno centeio rogge= råg rug= rugmel ruis rukki rudz rugi żyt žit raž rozs secar çavdar
barley gerst gersten gerste orge= orzo cebada cevada korn= kornmjöl bygg byg= ohra miež jęczm ječm jačm árpa orz= arpa
oat= oats hafer avoine avena aveia haver havre kaura auz aviž owies owsian oves ovsen zab= zabp ovăz yulaf
crustac krebs crostace schaaldier kräftdjur krepsdyr äyriäi skorupiak korýš rákfél shrimp prawn garnele crevette gamber
  camarão camarones garnaal räkor reker rejer krewet krevet karides crab lobster
egg œuf oeuf uov huevo ovo= ovos ei= eier eigelb eiweiss eiweiß vollei ägg æg muna kiauš jaj vejc vajc tojás ou= ouă yumurta
fish fisch poisson pesce pesc peixe vis= fisk kala ziv žuv ryb rib= riba ribe hal= halak pește balık
  lachs saumon salmon thunfisch tuna anchov sardell
peanut erdnuss erdnuß erdnüss arachid cacahuet amendoim pinda jordnöt jordnød peanøtt maapähkin arašíd arašid kikiriki
  földimogyor arahide
soy soja soij soija soia sója szój
milk milch vollmilch magermilch lait latte leche leite melk melke mjölk mælk mælke maito piim piena pienas mlek mlék mliek mlijek tej= teje
  tejp lapte süt= sütü lactos laktos lattosio casein kasein whey molke
butter beurre burro mantequilla manteiga boter smör smør voi= masło máslo maslac vaj= vajat tereyağ
cream= rahm sahne crème panna nata grädde fløde fløte śmietan smetan tejszín smântân yogh yogu yoğ joghurt jogurt
cheese käse fromage formaggio queso queijo kaas ost= juusto ser= sery sýr sajt brânz peynir
nut= nuts nuss nuß nüss noix noisette noce noci nocciol nuez nueces avellan noz= nozes avelã noot= noten hazelno hazelnoot hazelnoten haselnuss
  haselnuß haselnüss hasseln hasselnød hasselnødde hasselnøtt hasselnöt hasselp nötter nødder nøtter pähkin orzech ořech orech oreh orah lešnik lískov mogyor dió alune
  nuci fındık ceviz walnut walnuss walnuß walnüss hazelnut cashew cajou anacard pecan pekan pistach pistacch pistác macadam
almond mandel amande mandorl almendr amêndo amandel migdał mandl badem mandul
celery celer= celeri céleri seller sellerie sedano apio aipo selder selderij seler zeller țelin kereviz
mustard senf moutarde senap= sennep senape mostaza mostarda mosterd sinap gorczyc hořčic horčic gorušic mustár muștar hardal
sesam sésam sezam szezám susan susam lupin lupinen altramu tremoço łubin csillagfürt
sulphit sulfit sulfiet sulfiit szulfit siarczyn siřičit siričit solfit sülfit schwefel
mollus weichtier moluș weekdier blötdjur bløddyr nilviäi mięczak měkkýš puhatest mussel muschel moules cozze calamar squid oyster
глютен пшен пшон рж= ржан жито ячмен ячмін овс= овсян овёс овес вівс ракообраз креветк яйц яєч рыб= рыба рыбы риба риби арахис
  фъстъц соя сою соев молок молоч мляко млеч сливк сливочн сметан сыр= сыра сырн сирен орех оріх горіх фундук миндал мигдал бадем
  лешни кешью сельдере целин селер горчи гірчи кунжут сусам сезам сульф сулф люпин лупин моллюск мекотел
γλουτ σιτ σίτ σίκαλ κριθ βρώμ καρκιν γαρίδ αυγ αβγ ψάρι ψαρ αραχ φιστίκ φυστίκ σόγια γάλα γάλακ βούτυρ τυρ καρύδ φουντ αμύγδ
  σέλιν σελίν μουστάρ σινάπ σουσάμ σησάμ θειώδ λούπ μαλάκ
חיטה חטה גלוטן שיפון שעורה ביצ דג= דגים בוטנ סוי חלב חמאה גבינ שמנת אגוז שקד קשיו פיסטוק סלרי חרדל שומשום סולפיט תורמוס
قمح غلوتين جلوتين شعير شوفان بيض سمك صويا حليب لبن زبدة جبن قشدة مكسرات جوز لوز بندق كاجو فستق كرفس خردل سمسم كبريتيت ترمس
小麦 小麥 卵 鶏卵 蛋 鸡蛋 雞蛋 乳 牛乳 牛奶 奶 バター チーズ 黄油 奶油 奶酪 落花生 花生 大豆 えび 海老 虾 蝦 かに 蟹 そば くるみ 核桃 ごま
  芝麻 アーモンド カシュー ナッツ 坚果 堅果 杏仁 榛子 腰果 魚 鱼 芹菜 芥末 亚硫酸
밀 계란 달걀 우유 버터 치즈 땅콩 대두 견과 호두 아몬드 생선 새우 메밀 셀러리 겨자 참깨 아황산
ข้าวสาลี กลูเตน ไข่ นม เนย ถั่ว ปลา กุ้ง ปู งา อัลมอนด์ ขึ้น มัสตาร์ด ซัล ไฟต์
गेहू दूध मक्खन पनीर अंड मूंगफली सोया मेवे बादाम काजू मछली तिल सरसों`;

/** A shorter rest is an ending, and a longer one another word: Weizenmehl, Mandeln. */
const SHORTEST_WORD = 4;

let allergens: RegExp | undefined;

function allergenPattern(): RegExp {
  const names = NAMES.trim().split(/\s+/);
  // The longest one counts.
  names.sort((a, b) => b.length - a.length);
  // Arabic joins its articles to the word.
  const stems = names.map(name => name.replace('=', '(?![\\p{L}\\p{M}])')).join('|');
  return new RegExp(`^(?:و?ال|و)?(?:${stems})`, 'iu');
}

/** How many letters of a word name an allergen; 0 where it is none. */
export function allergenIn(word: string): number {
  allergens ??= allergenPattern();
  const length = allergens.exec(word)?.[0].length ?? 0;
  return length && word.length - length < SHORTEST_WORD ? word.length : length;
}
