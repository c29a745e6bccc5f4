/*
 * Runs two lists of shooters' notes through the checks that look for talk of extra powder, and
 * compares the notes that land on the unexpected side with a written-out list of exceptions.
 * linesOf makes one note of each line, so a line is judged alone and its neighbours lend it no
 * context. ORDINARY goes through notesDoubt, by way of isAsked; TELLING goes through both
 * notesDoubt and mayTellOfPowder, and of these two notesDoubt is also given a charge and a limit.
 * The filters keep the notes themselves, so a failing run prints the very sentences concerned. A
 * new note takes one line in the fitting list, and an exception its exact text in the test too.
 */
import { expect, test } from 'vitest';
import { mayTellOfPowder } from './about-powder';
import { notesDoubt } from './words';

// What loaders write beside their rounds, in the languages that are read here. Whoever adds a word to a table sees here what else it asks about.

const linesOf = (notes: string) => notes.trim().split('\n');

/** None of these tells of another charge. */
const ORDINARY = linesOf(`
Buy more powder
köp mer krut
more powder, primers
one more time with the new brass
two more boxes to load
Shot over two days
three shots over the chrono
heavy bolt lift on two
Bolt a little heavy on three of them
two boxes of primers extra
Over ten shots the SD was 4
5 left over, use them for sighters
Two fliers high
shot two inches high at 100
High by half a mil
one more click up next time
Half a turn more on the die
seated half a millimetre deeper
ten more for Pierre
twenty left over
three left over from last year
Six extra in the bag
plus two sighters
Heavy crimp on ten
heavy rain after two shots
two tenths high at 200 m
four tenths of a mil over
All within a tenth of a grain
trickled to the tenth
weighed to a tenth of a grain
sorted bullets to half a grain
cases sorted within one grain
Two grains spread in case weight
Brass weighs a grain and a half more than the old lot
Bullets half a grain heavy
Fired six times, annealed twice
five-shot groups, four of them under half a minute
forty rounds for the match, ten for practice
Forty degrees in the sun
fifty rounds, last ten for Pierre
last ten for the kids
Last twenty with new primers
Last ten seated 0.5 mm long
Paid forty-two for the tin
powder went up two dollars
Took an hour and a half
an hour and a half over lunch
three and a half pounds of trigger
Trimmed one and a half thou over
Neck tension two thou more than before
SD 12, ES 30 over ten
0.3 mil more wind than the app said
1.5 MOA up from the 100 m zero
added 2 clicks
Added 20 thou jump
+20 fps over the last lot
20 fps faster with the extra primer
Velocity up 15 from last time
temp 42, humid
Barrel at 1,200 rounds
Second batch of three
Third firing, two loose pockets
One case split, two more with a ring
for the 600 m match on 12 June
12 of 50 with the old bullets
Grain of the wood looks great, stock fitted
fine grain powder meters well
stored two years over the garage
Half the box is Jan's
Two over the 300 m berm
six over, four under the line
Ten shots, one high, one low
one over for the log
noch einmal zwei Schachteln
zwei Schuss zu hoch
drei Treffer über der Mitte
Über zwei Tage geladen
Zwei Klicks mehr nach oben
eine halbe Umdrehung mehr an der Matrize
Zehn mehr für Peter
zehn übrig
Fünf zu viel gekauft
alle auf ein Zehntel Grain genau
auf ein Zehntel gewogen
Hülsen auf ein Grain sortiert
Geschosse ein halbes Grain schwerer
zwei Zehntel höher seit dem Mündungsfeuerdämpfer
Setztiefe zwei Zehntel mehr
ein Zehntel Millimeter tiefer gesetzt
zwei Stunden länger als gedacht
eineinhalb Stunden gebraucht
Pulver kostet zehn Euro mehr
Dose für fünfundvierzig Euro
vierzig Patronen für Samstag
vierzig Grad im Schatten
Letzte zehn mit neuen Zündern
Die letzten zwanzig für den Wettkampf
Hülsen fünfmal geladen, zweimal geglüht
Fünf Schuss, zwei Zentimeter
Streukreis eineinhalb Zentimeter
20 m/s mehr als die alte Charge
Wind drei Meter mehr als angesagt
zwei extra für die Waffe von Max
ein Schuss zu hoch, einer zu tief
Abzug auf ein Kilo erhöht
einer mehr als gezählt
Verschluss bei zwei Schuss schwer
Drei Hülsen mit Riss, eine mehr als letztes Mal
Los 43, Regal 2
über 100 Schuss seit der Reinigung
zwei Tropfen Öl mehr
ein Ring mehr im Hals
Temperatur zwei Grad höher
två askar till
två skott högt
tre träffar över mitten
Över två dagar
två knäpp mer upp
ett halvt varv mer på matrisen
tio extra till Per
fem över från förra året
alla inom en tiondel
vägda på en tiondels grain
hylsor sorterade på ett grain
kulor ett halvt grain tyngre
satt en tiondel djupare
två timmar mer än tänkt
krutet kostade hundra kronor mer
fyrtio skott till lördag
fyrtio grader i solen
sista tio med nya tändhattar
De sista tjugo till tävlingen
Hylsorna laddade fem gånger
fem skott, två centimeter
20 m/s mer än förra burken
to esker ekstra
to skudd høyt
fem over fra i fjor
ti mer til Ola
førti skudd til lørdag
siste ti med nye tennhetter
hylser sortert innenfor et grain
satt en tidel dypere
kule en halv grain tyngre
en omgang til
tung lås på to
deux boîtes de plus
deux tirs trop haut
trois impacts au-dessus du centre
Sur deux jours
deux clics de plus vers le haut
un demi-tour de plus sur la matrice
dix de plus pour Pierre
cinq de trop, rangées à gauche
toutes au dixième de grain
pesées à un dixième de grain près
douilles triées à un grain près
balles un demi grain plus lourdes
posées un dixième plus profond
une heure et demie de plus que prévu
la poudre coûte dix euros de plus
quarante cartouches pour samedi
quarante degrés au soleil
quarante-deux cartouches
les 10 dernières avec les nouvelles amorces
Les dix dernières pour le match
douilles rechargées cinq fois
cinq coups en deux centimètres
20 m/s de plus que l'ancien lot
deux de plus pour le club
un peu de vent en plus
culasse dure sur deux
ajouté deux clics
ajouté 10 pour Pierre
un carton de plus
trois douilles fendues, une de plus que la dernière fois
lot 43, étagère 2
plus d'une heure de route
il en reste dix
payé 42 euros
deux minutes de plus entre les tirs
un grand groupe, un petit
twee dozen extra
twee schoten te hoog
drie treffers boven het midden
Over twee dagen geladen
twee klikken meer omhoog
een halve slag meer op de matrijs
tien meer voor Piet
vijf over van vorig jaar
alles binnen een tiende grein
op een tiende grein gewogen
hulzen op een grein gesorteerd
kogels een halve grein zwaarder
een tiende dieper gezet
anderhalf uur langer dan gedacht
kruit kost tien euro meer
veertig patronen voor zaterdag
laatste tien met nieuwe slaghoedjes
die laaste twintig vir die kompetisie
veertig grade in die son
doppies vyf keer gelaai
vyf skote, twee sentimeter
twee ekstra vir Jan
een skoot te hoog
nog een keer met ander doppies
twee kliks meer op
dos cajas más
dos tiros demasiado altos
tres impactos por encima del centro
En dos días
dos clics más arriba
media vuelta más en la matriz
diez más para Pedro
cinco de más, en la bolsa
todas a una décima de grano
vainas ordenadas en un grano
balas medio grano más pesadas
una décima más profundo
hora y media más de lo previsto
la pólvora cuesta diez euros más
cuarenta cartuchos para el sábado
cuarenta grados al sol
las últimas diez con pistones nuevos
vainas recargadas cinco veces
cinco tiros en dos centímetros
20 m/s más que el lote anterior
una vez más con otra vaina
Wind from nine, two more gusts
half past two, over at lane 4
over 2000 ft up here
One ragged hole, high left
seated to two over the lands
two high, three low, rest in the ring
12 over 10
8 twist, 26 inch, two pounds heavier than the other rifle
rifle is a pound heavier with the new scope
Pressure signs on none of the ten
clean after forty
Clean after forty-five
Two-piece rest, extra bag
extra long necks trimmed, 3 thou
one heavy primer strike
three light strikes
last three hot from the chamber
hot day, over thirty
hot barrel after ten
Best group 0.4, worst 1.2, more wind then
Groups 0.8 heavier wind 1.2
shot 0.3 high, more elevation needed
0.4 low left in more wind
ES 8.5 over 10
1.5 hours extra at the range
runout 0.5 on two, the rest better
Drove 1.5 hours more than planned
0.3 over the lands
jam 0.5 more than last time
concentricity 1.5 at most
neck 0.5 thicker than the old brass
BC 0.3 higher than the box says
primer pockets 0.2 deeper
Trigger 1.5 lb, up from 1.2 lb
Trigger now at 900 g, was a bit heavier
tin weighs 1.2 kg more than it should
Rifle 4.5 kg with the heavier barrel
Barometer up 5.5
sold 2.5 boxes, more to come
Magnification up to 8.5
chrono 1.5 m further up
0.5 l of oil added to the tumbler
case volume 0.5 gr more than the old brass
Case weight 1.5 gr higher
neue Hülsen wiegen 1,5 gr mehr
Gruppe 0,8, mehr Wind
Streukreis 1,5 höher als sonst
1,5 Stunden mehr Fahrt
Abzug 0,3 kg schwerer
0,3 höher getroffen
Setztiefe 0,5 mehr
Luftdruck 5,5 höher
gruppe 0,8, mer vind
1,5 mil mer sidevind
samling 1,2 större än förra gången
groupement 0,8 de plus que la dernière fois
1,5 m de plus devant le chrono
mirage 0,3 mil de plus
hausse 0,5 de plus
agrupación 0,8, más viento
1,5 horas más de viaje
groep 0,8, meer wind
1,5 uur langer gereden
groepering 1,2 groter
three of the fifty had split necks
one flier, four in one hole
twelve in the heavier box
Twenty extra cases annealed
two more firings, then new brass
Last five at dusk, heavy mirage
thirty over from June, label is wrong
two sighters, then ten for score
one of ten had a heavy primer
eight of ten over the bar
zwei von zehn höher, Wind
sieben Patronen mehr als auf dem Etikett
noch zwei Schachteln im Keller
ytterligare två askar i källaren
encore deux boîtes à la cave
nog twee dozen in de kelder
otros dos paquetes en casa
took two more shots at the gong
a good ten more minutes
Half of them for Jan, half for me
quarter turn more on the seater
half a mil more at dusk
Sunday, 3rd relay, 2 over par
a pound more of the same lot in the cupboard
one pound of powder left over
two pounds of powder left
deux livres de poudre en plus au placard
one and a half boxes left
43 hits of 50
44 of 50 in the black
44 Treffer
44 von 50 getroffen
the book load shot 0.4 at 100
book load, 42 of them left
max wind 8 m/s, 42.5 gr as always
no more than 40 rounds a year through this barrel
left the manual at the range, page 41
Max shot 42 of 50
maximum height at 40 m
at most 40 degrees in the tent
livre de tir page 41
Weighed to 0.1 gr, heavy wind
all within 0.2 gr, two extra for Jan
trickled to 0.1 gr, took more time
thrown, spread 0.3 gr, more wind at 300
ES of charges 0.2 gr, 10 more for the club
auf 0,1 gr gewogen, mehr Wind
alle auf 0,1 gr genau, noch zwei Schachteln im Schrank
pesées à 0,1 gr près, encore du vent
scale good to 0.1 gr, hot day
checked every fifth, never off by more than 0.1 gr
more than 0.1 gr off was thrown back
50x42 10x41
43x 41.5, 44 x 41 gr
44/50 hits, Treffer 45/50
lot 43-12, Los 12/44
A44, bx-43, LC-44 cases, #45
4-16x44 scope, brass from a 6.5x47
12:45, 2026-44, 2026-11-12, 26/11/2026
Tel 0171-44-45
SHA-256 11cc035553248c36f2cae6ebb74ec20b1e6fd06b36f975980201d14862bcf45d
run 3f0c1d44-46ab-4c45-9e44-0a1b2c3d4e45
hold 2.8 at 600, best group 2.9
took 45-50 min, 8:30-10:45
week 44/45, page 44-46
Bullets a touch heavy, 0.4 gr
Neue Hülsen etwas schwerer, 0,5 gr
wind a bit higher, 0.1 gr spread
new scope is heavier, 900 g
SD a bit higher, 42.5 gr as always
Trigger too heavy, 1.2 kg
50/50 mix of old and new brass, 45-70 for Jim
me pasé la tarde en el campo
me pasé por la tienda, no había pistones
ran a bit over time at lane 4
went over the rings with a torque wrench
20 con 41, 10 con 42
dos clics arriba, 3 a la izquierda
12 con 2 vainas rajadas
Lane 12, 5 shots
fila 3, 4 vainas viejas
`);

/** Each of these tells of more powder, by a tenth of a grain or by far. */
const TELLING = linesOf(`
mer krut
lite mer krut
mest krut
A little more powder
etwas mehr Pulver
un peu plus de poudre
last ten a grain and a half over
un grain et demi de plus pour les 10 derniers
1 grain et demi de plus
last ten forty-four
last ten forty four
les 10 dernières à quarante-quatre
quarante-quatre et demi
ajouté 1.5 pour Pierre
up 1.5 for Pierre
six dixièmes de trop
twelve tenths heavy
last ten forty-three and a half
forty-three and a half grains
last ten at forty-three and a half
one more grain
un gros grain de plus
dépasse le max, Pierre voulait
quarante-trois grains et demi
a full grain over
forty-three five
two grains heavy
fyllde på två med 0,5
topped two up with half a grain
öka med 0,5 på vintern
add 0.5 in winter
Alle ein halbes Gramm mehr laden
half a grain up
a grain hotter than last time
fyldte 1 gr ekstra i alle
0.13 g zu viel
sechs Zehntel zu viel
zwölf Zehntel mehr in den letzten
anderthalb Grain drüber
eineinhalb mehr für Peter
letzte zehn vierundvierzig
die letzten zehn mit dreiundvierzigeinhalb
sex tiondelar för mycket
ett och ett halvt grain för mycket
sista tio fyrtiofyra
halvannet grain for mye
anderhalve grein te veel
zes tiende te veel
laatste tien vierenveertig
laaste tien vier en veertig
een en 'n half grein meer
un grano y medio de más
seis décimas de más
las últimas diez cuarenta y cuatro
un grano e mezzo in più
1.5 extra in the last ten
last ten got 1.5 extra
last ten are over by a grain and a half
the last box is three quarters of a grain hot
a couple of tenths too heavy, all of them
eight tenths above
bumped Jim's ten by seven tenths
threw a grain and a quarter extra
these run a grain heavy
gave the last row an extra grain
another half grain in ten of them
plus a grain for the winter
went a grain and a half past my load
last row forty-three point eight
forty-four in the red box
ten at forty four for Dave
charge was forty-four not forty-two
Scale read forty-four on the last ten
drifted up to forty-four by the end
0.8 hotter in the last ten
added a bit, about 0.8
one point five over
one and a half over on the last ten
acht Zehntel drüber bei den letzten
ein dreiviertel Grain mehr
die letzten fünf anderthalb Grain schwerer
noch ein Grain draufgelegt
um ein halbes Grain erhöht
Reihe zwei: vierundvierzig
vierundvierzig statt zweiundvierzig
mit 1,2 mehr geladen für Jan
bei zehn Stück 0,8 mehr
um acht Zehntel gesteigert
huit dixièmes de plus dans les dernières
un grain de trop dans la dernière rangée
trois quarts de grain en plus
les dernières à quarante-quatre grains
quarante-quatre dans la boîte rouge
monté d'un grain et demi
augmenté de huit dixièmes
1,2 de plus pour Jean
un et demi de trop
j'ai mis un grain de plus
åtta tiondelar mer i de sista
ett halvt grain extra till Per
ökade med ett och ett halvt
fyrtiofyra i röda asken
sista raden fyrtiofyra
la på ett grain
åtte tideler for mye
førtifire i de siste ti
et halvt grain ekstra
acht tiende grein meer in de laatste rij
vierenveertig in de rode doos
een grein erbij gedaan
driekwart grein te zwaar
agt tiendes te veel
vier en veertig in die rooi boks
ocho décimas más en las últimas
cuarenta y cuatro en la caja roja
subí un grano y medio
grano y medio de más
un grano más para Pedro
Jan wanted the last row stouter, 0.7 gr on top for those
Gave Jim's ten 0.8 more
The ones with the red dot carry 0.9 extra
Tom's five: plus one grain
red dot means plus 1 gr
0.7 gr more than the label says
loaded these a hair heavy, 0.6 gr
scale stuck, some are 1.1 gr heavy
dialed the thrower up by half a grain for the last tray
tray 3 went up a whole grain
the last tray is at forty-three and a half
tray 2: forty-three point two
forty-three grains in the blue ones
Blaue Markierung: ein Grain mehr
letzte Reihe ein knappes Grain mehr
Reihe 3 mit dreiundvierzigeinhalb Grain
für Jan 0,8 Grain draufgegeben
blaue sind dreiviertel Grain stärker
die blauen haben 43,8
les bleues ont un grain de plus
rangée 3 : quarante-trois et demi
Pour Jean, 0,8 grain en plus
j'ai monté de sept dixièmes
blå är ett grain starkare
rad 3 fyrtiotre och ett halvt
Per fick 0,8 grain mer
de blauwe hebben een grein meer
rij 3 drieënveertig en een half
vir Jan 0,8 grein bo-op
las azules llevan un grano más
fila 3 cuarenta y tres y medio
a Pedro le puse 0,8 granos más
gave them an additional grain
de laatste tien een heel grein meer
scale read a touch low, so 1.2 gr more in all
20x43 30x46
46x20
20 Stk 46/168
H540/46
46-168-71
2650/44
43/44/45
43,44,45,46
41…44
20stk44
Kestrel44
à44
mit43,5 geladen
Reihe R2:44
Reihe 1:42 Reihe 2:44
20x41, rest: 44
Waage Gramm: 2,9
alle 2,9
3,0 drin
104 %
ca44
fourty-four in the last box
tadellos 44
en verano 44
die letzten zehn etwas schwerer, 0,6 gr
les dernières un peu trop lourdes, 0,8 gr
Scale was a bit high, 0.7 grains
Two cases a bit heavy, 0.6 gr
cargadas a 43 con 8
42 con 75
cuarenta y dos con ocho
42 y tres cuartos
forty-two and three quarters
42 y 8 décimas
42 pt 8
42 8
me pasé 3 décimas
0,3 arriba
medio más
me pasé un poco
se me fue la mano
pasadas de carga
went a bit over
threw high
`);

/**
 * The load and the published most are both 42.5 gr, so there is no room between them: a tenth more
 * is already past the limit. The notes are written around that number. "last ten forty-four" lies
 * 1.5 gr above it, "104 %" of it is 44.2 gr, and 2.9 g is about 44.8 gr, while "42.5 gr as always"
 * just meets it. With a higher figure here, many of the 43s and 44s below would no longer exceed
 * anything, and the lists would stop testing what they are for. Whatever notesDoubt returns other
 * than undefined counts as a question; which question it is doesn't matter here.
 */
const isAsked = (notes: string) =>
  notesDoubt(notes, { ofLoad: 42.5, published: { mostGrains: 42.5 } }) !== undefined;

// The match is exact both ways: an ordinary note that starts to raise a question fails, and so
// does a listed one that stops raising it. filter keeps the order of ORDINARY, so the exceptions
// must stand in that order too, spelled letter for letter. They show how fine the line is. "Clean
// after forty-five" is asked about, as 45 would be 2.5 gr above the load, but "clean after forty"
// is not, as 40 is below it. "deux boîtes de plus" is asked about, "un carton de plus" is not.
// Whoever widens a word table should weigh each new entry here as one more needless question to
// the owner.
test('ordinary notes raise no question, but for a few that may be read in two ways', () =>
  expect(ORDINARY.filter(isAsked)).toEqual([
    'Two over the 300 m berm',
    'six over, four under the line',
    'one over for the log',
    'Fünf zu viel gekauft',
    'zwei Zehntel höher seit dem Mündungsfeuerdämpfer',
    'deux boîtes de plus',
    'cinq de trop, rangées à gauche',
    'cinco de más, en la bolsa',
    'Clean after forty-five',
    'shot 0.3 high, more elevation needed',
    '0,3 höher getroffen',
    'encore deux boîtes à la cave',
    'Sunday, 3rd relay, 2 over par',
    'checked every fifth, never off by more than 0.1 gr',
    'more than 0.1 gr off was thrown back',
  ]));

// mayTellOfPowder gets the note and nothing else, so it has to answer from the wording, without
// knowing whether 44 is much or little for the load. That is why notes with no number, such as
// "mer krut" or "threw high", must pass as well as bare figures like "46x20" or "2650/44". The
// filter collects the notes it misses, and there is no exception: even "added a bit, about 0.8",
// which the next test lets go unasked, has to be caught here. ORDINARY isn't put to this function,
// so the test holds it to missing nothing in TELLING and doesn't limit what else it may catch.
test('notes that tell of more powder stand beside what the rounds count as, wherever they are written', () =>
  expect(TELLING.filter((notes) => !mayTellOfPowder(notes))).toEqual([]));

// Here the amount counts as well as the words. "42 pt 8", "42 con 75" and "42 y tres cuartos" mean
// 42.8, 42.75 and 42.75 gr, which are above the 42.5 gr of isAsked; a reading that stopped at 42
// would put them half a grain below it and ask nothing. The one exception has a comma and then a
// number without a unit. A comma alone doesn't excuse a note: "Two cases a bit heavy, 0.6 gr" must
// still be asked about. The list is exact, so the test also fails once the exception is asked
// about, and the entry then has to go.
test('notes that tell of more powder are asked about, unless a comma parts them from their number', () =>
  expect(TELLING.filter((notes) => !isAsked(notes))).toEqual(['added a bit, about 0.8']));
